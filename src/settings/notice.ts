/** Maintenance and announcements of the server's owner, and notices about sign-ins on other devices. */
import { QZ } from '../foundation/qz';
import { current, list, waiting } from './notices/announcements';
import { stripHtml } from './notices/banner-area';
import { down, maintenance } from './notices/maintenance';
import { openStrip, show } from './notices/notice-sheets';
import { platformName, signinClick, signinHtml, viaText, when } from './notices/sign-ins';
import { check, heard, onPause, onResume, start } from './notices/watch-service-state';

export const notice = {
  start,
  onPause,
  onResume,
  heard,
  check,
  maintenance,
  down,
  list,
  current,
  waiting,
  show,
  stripHtml,
  openStrip,
  signinHtml,
  signinClick,
  platformName,
  viaText,
  when,
};

QZ.notice = notice;
