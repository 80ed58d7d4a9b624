/** The portfolio that adds others up. The work is in `sum/`, what people see of it in `sheets/`. */
import { QZ } from '../foundation/qz';
import { get } from './opening/open';
import { build, openable } from './sum/build';
import { answerCards, cardHtml, handsOffText, redraw } from './sheets/sum-card';
import { filed, isSum, slim } from './registry/filed-sum';
import { memberIds, refresh, setMembers } from './sum/open';
import { membersSheet, pickHtml } from './sheets/members';

export const sumpf = {
  isSum: (doc = get()) => isSum(doc),
  memberIds,
  build,
  slim,
  filed,
  openable,
  refresh,
  setMembers,
  handsOffText,
  cardHtml,
  redraw,
  pickHtml,
  membersSheet,
};
QZ.sumpf = sumpf;

if (typeof document !== 'undefined') answerCards(() => void membersSheet());
