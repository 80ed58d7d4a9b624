export { calm, crowd } from './trading-days';
export { tower } from './tower';
export { newsprint, streamers } from './paper-goods';
