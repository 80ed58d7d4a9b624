/** The library's paths. Admins write the articles, and everybody can read them. */
import type { FastifyPluginAsync } from 'fastify';
import type { AccountServices } from '../accounts/services';
import { attachmentRoutes } from './attachment-routes';
import { articleEditRoutes } from './edit-routes';
import { libraryReadRoutes } from './read-routes';
import { createLibraryServices } from './services';

export function library(office: AccountServices): FastifyPluginAsync {
  const shelf = createLibraryServices(office);
  return async (api) => {
    await api.register(libraryReadRoutes(shelf));
    await api.register(async (admins) => {
      admins.addHook('onRequest', async (request) => void office.people.admin(request));
      for (const paths of [articleEditRoutes, attachmentRoutes]) await admins.register(paths(shelf));
    });
  };
}
