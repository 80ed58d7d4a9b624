/** The account page and the sheets for synchronisation and for restoring data, in one object for other modules. */
import { cloudAccountPage, openSyncHelp } from './account-page';
import { openSyncConflictSheet } from './conflict-choice';
import { openRecoveryCopiesSheet, openBackupRevisionsSheet } from './restore-sheets';
import './cloud-sheets.css';

export const cloudForms = {
  account: cloudAccountPage,
  syncHelp: openSyncHelp,
  cloudChoice: openSyncConflictSheet,
  cloudRecoveries: openRecoveryCopiesSheet,
  cloudRestore: openBackupRevisionsSheet,
};
