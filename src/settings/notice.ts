/** Maintenance and announcements of the server's owner, and notices about sign-ins on other devices. */
import { QZ } from '../foundation/qz';
import { getCurrentAnnouncement, listCurrentAnnouncements, getNextUnseenAnnouncement } from './notices/announcements';
import { renderMaintenanceStrip } from './notices/banner-area';
import { isServerClosedForMaintenance, getCurrentMaintenance } from './notices/maintenance';
import { openMaintenanceDetails, showNextNotice } from './notices/notice-sheets';
import {
  getPlatformName,
  handleNewSignInClick,
  renderNewSignIns,
  describeSignInMethod,
  formatSignInTime,
} from './notices/sign-ins';
import {
  checkServiceState,
  updateMaintenanceStateAfterRequest,
  pauseNotices,
  resumeNotices,
  startServiceStateChecks,
} from './notices/watch-service-state';

export const notice = {
  start: startServiceStateChecks,
  onPause: pauseNotices,
  onResume: resumeNotices,
  heard: updateMaintenanceStateAfterRequest,
  check: checkServiceState,
  maintenance: getCurrentMaintenance,
  down: isServerClosedForMaintenance,
  list: listCurrentAnnouncements,
  current: getCurrentAnnouncement,
  waiting: getNextUnseenAnnouncement,
  show: showNextNotice,
  stripHtml: renderMaintenanceStrip,
  openStrip: openMaintenanceDetails,
  signinHtml: renderNewSignIns,
  signinClick: handleNewSignInClick,
  platformName: getPlatformName,
  viaText: describeSignInMethod,
  when: formatSignInTime,
};

QZ.notice = notice;
