/** The sheets that write the diary. Other areas add theirs to the same object. */
import { QZ } from '../foundation/qz';
import { assetForm } from './asset/form';
import { assetsManager } from './asset/manager';
import { closedTrade } from './operation/closed-trade';
import { deleteOp } from './operation/delete';
import { guessCat, NO_CAT } from './category/guess';
import { opForm } from './operation/form';
import type { DiaryForms } from './types';
import { exSpread, marketListingHtml } from './asset/where-quoted';
import './forms.css';

const forms: DiaryForms = {
  opForm,
  deleteOp,
  closedTrade,
  assetForm,
  assetsManager,
  guessCat,
  NO_CAT,
  marketListingHtml,
  exSpread,
};
QZ.forms = Object.assign(QZ.forms ?? {}, forms);
