import { useTheme } from '@mui/material/styles';
import { HardDrive } from 'lucide-react';
import { useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';

const NOTE = `Это письмо было удалено с почтового сервера и хранится только на данном устройстве.
Список всех писем, хранящихся локально, доступен в папке «Сохранённые письма»`;
/** Drafts that will be encrypted are never uploaded to the server. */
const DRAFT_NOTE = 'Черновик хранится только на данном устройстве';

/** Icon for letters that are stored only on this computer. */
export function LocalOnlyNote({ letter: { profileId, Folder_ID } }: { readonly letter: MailMessage }) {
  const { look } = useTheme();
  const isDraft = useAppSelector(({ messages }) =>
    Boolean(messages.folders[profileId]?.find(({ id }) => id === Folder_ID)?.parsedFlags.Drafts),
  );
  const note = isDraft ? DRAFT_NOTE : NOTE;
  return (
    <span role="img" aria-label={note} data-tip={note} style={{ display: 'flex' }}>
      <HardDrive size={18} color={look.icon.quiet} aria-hidden />
    </span>
  );
}
