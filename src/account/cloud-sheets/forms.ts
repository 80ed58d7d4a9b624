/** The account page and the sheets for synchronisation and for restoring data, in one object for other modules. */
import { account, syncHelp } from './account-page';
import { cloudChoice } from './conflict-choice';
import { cloudRecoveries, cloudRestore } from './restore-sheets';
import './cloud-sheets.css';

export const cloudForms = { account, syncHelp, cloudChoice, cloudRecoveries, cloudRestore };
