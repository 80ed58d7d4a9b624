/** For scripts that use pieces of the page in Node: the styles that these bring along mean nothing there. */
import { register } from 'node:module';

const hook = `export const load = (url, context, next) =>
  url.endsWith('.css') ? { format: 'module', source: '', shortCircuit: true } : next(url, context);`;
register(`data:text/javascript,${encodeURIComponent(hook)}`);
