/** Articles that the admins write and everybody reads. */
import type { FastifyPluginAsync } from 'fastify';
import type { Office } from '../accounts/office';
import { attaching } from './attaching';
import { editing } from './editing';
import { reading } from './reading';
import { openShelf } from './shelf';

export function library(office: Office): FastifyPluginAsync {
  const shelf = openShelf(office);
  return async (api) => {
    await api.register(reading(shelf));
    await api.register(async (admins) => {
      admins.addHook('onRequest', async (request) => void office.people.admin(request));
      for (const paths of [editing, attaching]) await admins.register(paths(shelf));
    });
  };
}
