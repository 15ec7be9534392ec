import { styled } from '@mui/material/styles';
import { Paperclip, Trash2 } from 'lucide-react';
import { useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import { LocalOnlyNote } from '../../letter/marks/LocalOnlyNote';
import { MessageSecurityBadge } from '../../letter/marks/MessageSecurityBadge';
import { ReportStatusPopover } from '../../letter/marks/ReportStatusPopover';

const Marks = styled('span')(({ theme: { look, palette, typography } }) => ({
  display: 'flex',
  justifyContent: 'flex-end',
  alignItems: 'center',
  gap: 8,
  height: 20,
  color: look.icon.rest,
  '& .length': {
    ...typography.caption,
    minWidth: 18,
    padding: '0 5px',
    border: `1px solid ${look.line.strong}`,
    borderRadius: look.radius.pill,
    color: palette.text.secondary,
    textAlign: 'center',
  },
  // Each icon has its own column, so that the icons of all rows are aligned.
  '&.inColumns': { display: 'grid', gridTemplateColumns: '1fr repeat(3, 18px) auto' },
}));

interface ListRowStatusIconsProps {
  readonly letter: MailMessage;
  /** Whether the list shows a folder of sent letters. Only there, an icon shows delivery and read receipts. */
  readonly isSent: boolean;
  readonly isInColumns?: boolean;
}

/** Whether to mark the letter as deleted. Search results include the trash, so results that the user deletes stay in the list. */
const useIsFoundInTrash = ({ profileId, Folder_ID }: MailMessage): boolean =>
  useAppSelector(
    ({ messages: { isFilterActive, filter, folders } }) =>
      isFilterActive &&
      !filter.folder &&
      Boolean(folders[profileId]?.find(({ id }) => id === Folder_ID)?.parsedFlags.Trash),
  );

/** Returns the number of icons below the date in a row with three lines. The subject must leave room for them. */
export function useSignCount(letter: MailMessage, isSent: boolean): number {
  const isInTrash = useIsFoundInTrash(letter);
  return [
    (letter.chainLength ?? 0) > 1,
    isInTrash || (letter.localMessage && !letter.isUnfiled),
    letter.containFiles > 0,
    isSent && (letter.enableDeliveryReport || letter.enableReadReport),
    // The icon for protection is always there.
    true,
  ].filter(Boolean).length;
}

/** Icons at the end of a row. Each has a label for screen readers. */
export function ListRowStatusIcons({ letter, isSent, isInColumns = false }: ListRowStatusIconsProps) {
  const { chainLength, localMessage, isUnfiled, containFiles, enableDeliveryReport, enableReadReport } =
    letter;
  const isInTrash = useIsFoundInTrash(letter);
  const signs = [
    (chainLength ?? 0) > 1 && (
      <span className="length" aria-label={`Писем в цепочке: ${chainLength}`}>
        {chainLength}
      </span>
    ),
    isInTrash ? (
      <span role="img" aria-label="В корзине" data-tip="В корзине" style={{ display: 'flex' }}>
        <Trash2 size={18} aria-hidden />
      </span>
    ) : (
      localMessage && !isUnfiled && <LocalOnlyNote letter={letter} />
    ),
    containFiles > 0 && <Paperclip size={18} aria-label="С вложением" />,
    isSent && (enableDeliveryReport || enableReadReport) && <ReportStatusPopover letter={letter} />,
    <MessageSecurityBadge letter={letter} />,
  ];
  return (
    <Marks className={isInColumns ? 'inColumns' : undefined}>
      {signs.map(
        (sign, place) =>
          (isInColumns || sign) && (
            <span key={place} style={{ display: 'flex', justifyContent: 'flex-end' }}>
              {sign}
            </span>
          ),
      )}
    </Marks>
  );
}
