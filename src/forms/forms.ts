/** The sheets that write the diary. Other areas add theirs to the same object. */
import { QZ } from '../foundation/qz';
import { closedTrade } from './closed-trade';
import { deleteOp } from './delete-operation';
import { guessCat, NO_CAT } from './guess-category';
import { opForm } from './operation-form';

export const forms = { opForm, deleteOp, closedTrade, guessCat, NO_CAT };
QZ.forms = Object.assign(QZ.forms ?? {}, forms);
