import { useTheme } from '@mui/material/styles';
import { HardDrive } from 'lucide-react';
import { useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';

const NOTE = `Это письмо было удалено с почтового сервера и хранится только на данном устройстве.
Список всех писем, хранящихся локально, доступен в папке «Сохранённые письма»`;
/** One that is to be encrypted is never given to the server. */
const DRAFT_NOTE = 'Черновик хранится только на данном устройстве';

/** The letter's only copy is here. */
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
