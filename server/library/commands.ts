import { type Commands, Mistake } from '../admin/command';
import { Tasks } from './tasks';

export const LIBRARY: Commands = {
  tasks: {
    does: "lists the library's open tasks",
    run(store) {
      const tasks = new Tasks(store);
      return tasks.open().map((article) => tasks.described(article));
    },
  },
  close: {
    takes: '<article>',
    does: "closes an article's task",
    run(store, [article = '']) {
      if (!new Tasks(store).close(article)) throw new Mistake(`"${article}" has no open task`);
      return ['Closed.'];
    },
  },
};
