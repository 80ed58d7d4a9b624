import { QZ } from '../../foundation/qz';

/** An asset's own sheet, or its form in a build without that sheet. */
export function openAsset(id: string, context: { cat?: string } = {}): void {
  if (QZ.forms?.assetDetail) QZ.forms.assetDetail(id, context);
  else QZ.forms?.assetForm?.(id);
}
