import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import type { DiaryForms } from '../types';
import { mountAssetBody } from './asset-body';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/**
 * Opens the sheet with an asset's price, holdings, actions and history. If the charts workspace can show the asset, it
 * opens there in a tab instead.
 */
export const openAssetSheet: DiaryForms['assetDetail'] = (id, context) => {
  const asset = engine.asset(id);
  if (!asset || QZ.term?.take(id, context ?? undefined)) return;
  const category = engine.category(context?.cat);
  const title = [asset.ticker, asset.name !== asset.ticker && asset.name, category && T(category.name)];
  const sheet = openSheet({ title: title.filter(Boolean).join(' · '), onClose: () => body.destroy() });
  const body = mountAssetBody(sheet.body, id, context, {
    close: () => sheet.close(),
    reopen() {
      sheet.close();
      openAssetSheet(id, context);
    },
  });
};
