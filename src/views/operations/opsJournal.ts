/** The journal for other screens. */
import { QZ } from '../../foundation/qz';
import { arrange, groupKey, sorted } from './groups';
import { journal } from './journal';

export const opsJournal = { sorted, arrange, journal, groupKey };
QZ.opsJournal = opsJournal;
