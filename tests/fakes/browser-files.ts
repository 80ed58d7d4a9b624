/** Replaces the native host's file dialogs by those of the browser. */
import { base64ToBytes, bytesToBase64 } from '../../src/foundation/bytes';
import type { HostResult } from './simulated-host';

const RELEASE_MS = 2000;

export function saveInBrowser(name: string, mime: string, base64: string): HostResult {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([base64ToBytes(base64)], { type: mime }));
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), RELEASE_MS);
  return { status: 1, text: name };
}

/**
 * Opens the browser's file dialog, and returns the chosen files as a native host does. Only the Windows program has the
 * filter `accept` for file types.
 */
export async function pickInBrowser(several: boolean, accept = ''): Promise<HostResult> {
  const input = Object.assign(document.createElement('input'), { type: 'file', multiple: several, accept });
  await new Promise((done) => {
    input.addEventListener('change', done);
    input.addEventListener('cancel', done);
    input.click();
  });
  const files = [...(input.files ?? [])].map(async (file) => ({
    name: file.name,
    data: bytesToBase64(new Uint8Array(await file.arrayBuffer())),
  }));
  return files.length > 0 ? { status: 1, text: JSON.stringify(await Promise.all(files)) } : { status: 0 };
}
