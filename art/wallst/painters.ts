export { calm, crowd } from './trading-days';
export { panorama } from './panorama';
export { tower } from './tower';
export { newsprint, streamers } from './paper-goods';
