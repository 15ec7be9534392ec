import { parseFlags } from '../../shared/mailFlags';
import type { PreviewRow, StoredPreview } from '../../types/messagePreview';
import { getReferences } from './letterInfo';
import type { Store } from './Store';

/** Adds what every letter carries that the store hands out: its references, and its flags as fields. */
export function asStored(store: Store, row: PreviewRow): StoredPreview {
  const letter = { ...row, references: row.id ? getReferences(store, row.id) : [] };
  parseFlags(letter);
  return letter;
}
