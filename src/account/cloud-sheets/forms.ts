import { account, syncHelp } from './account-page';
import { cloudChoice } from './choice';
import { cloudRecoveries, cloudRestore } from './kept-copies';
import './cloud-sheets.css';

export const cloudForms = { account, syncHelp, cloudChoice, cloudRecoveries, cloudRestore };
