/**
 * The commands of `npm run admin` that list and close the team's tasks for library articles, such as updating or
 * deleting one.
 */
import { type AdminCommands, AdminCommandError } from '../admin/command';
import { ArticleTaskStore } from './article-task-store';

export const LIBRARY_COMMANDS: AdminCommands = {
  tasks: {
    description: "lists the library's open tasks",
    run(store) {
      const tasks = new ArticleTaskStore(store);
      return tasks.listOpen().map((article) => tasks.formatTask(article));
    },
  },
  close: {
    parameters: '<article>',
    description: "closes an article's task",
    run(store, [article = '']) {
      if (!new ArticleTaskStore(store).close(article)) throw new AdminCommandError(`"${article}" has no open task`);
      return ['Closed.'];
    },
  },
};
