import {
  Archive,
  Folder,
  Inbox,
  type LucideIcon,
  FilePen,
  Send,
  ShieldAlert,
  Star,
  Trash2,
} from 'lucide-react';
import type { FolderKinds } from '../../../types/mailFolder';

const ICONS = [
  ['Inbox', Inbox],
  ['SentMail', Send],
  ['Drafts', FilePen],
  ['Trash', Trash2],
  ['Spam', ShieldAlert],
  ['Archive', Archive],
  ['Flagged', Star],
] as const satisfies readonly (readonly [keyof FolderKinds, LucideIcon])[];

/** If a folder has several kinds, the first of them in `ICONS` counts. */
export const folderIcon = (kinds: FolderKinds): LucideIcon =>
  ICONS.find(([kind]) => kinds[kind])?.[1] ?? Folder;
