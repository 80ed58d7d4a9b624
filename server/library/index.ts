/** The HTTP routes of the library. Admins write the articles, and everybody can read the published ones. */
import type { FastifyPluginAsync } from 'fastify';
import type { AccountServices } from '../accounts/services';
import { articleAttachmentRoutes } from './attachment-routes';
import { articleEditRoutes } from './edit-routes';
import { libraryReadRoutes } from './read-routes';
import { createLibraryServices } from './services';

export function libraryRoutes(accountServices: AccountServices): FastifyPluginAsync {
  const services = createLibraryServices(accountServices);
  return async (api) => {
    await api.register(libraryReadRoutes(services));
    await api.register(async (adminApi) => {
      adminApi.addHook('onRequest', async (request) => void accountServices.auth.requireAdmin(request));
      for (const createRoutes of [articleEditRoutes, articleAttachmentRoutes])
        await adminApi.register(createRoutes(services));
    });
  };
}
