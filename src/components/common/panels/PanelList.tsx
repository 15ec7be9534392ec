import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { Check, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { EllipsisText } from '../text/EllipsisText';

/** A list in a panel from which the user chooses a `PanelEntry`. A `PanelLine` separates groups. */
export const PanelList = styled('ul')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  margin: 0,
  padding: 0,
  listStyle: 'none',
  '& > li': {
    display: 'flex',
    alignItems: 'center',
    paddingRight: 8,
    '&:hover': { backgroundColor: look.row.hover },
    '&.chosen': { backgroundColor: look.row.selected },
    '& > .entry': {
      ...typography.body2,
      flex: 1,
      minWidth: 0,
      justifyContent: 'flex-start',
      alignItems: 'flex-start',
      gap: 12,
      padding: '10px 8px 10px 24px',
      textAlign: 'left',
      '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
      '& > svg': { flexShrink: 0, marginTop: 1, color: look.icon.rest },
      '& > span': { minWidth: 0 },
    },
    // Marks the chosen entry if it has a picture, because only icons are replaced by a tick.
    '&.chosen .marked::before': { content: '"• "' },
    '& .broken': { color: look.status.bad.textOnTint },
    '& .note': { ...typography.caption, color: palette.text.secondary },
  },
  '& > .line': { margin: '8px 24px', padding: 0, borderTop: `1px solid ${look.line.soft}` },
}));

/** A line between groups. HTML does not allow `hr` directly in a list. */
export const PanelLine = () => <li className="line" aria-hidden />;

interface PanelEntryProps {
  readonly icon?: LucideIcon;
  /** Shown instead of the icon. Unlike the icon, it is not replaced by a tick when the entry is chosen. */
  readonly picture?: ReactNode;
  /** For icons that show a verdict. */
  readonly iconColor?: string;
  readonly title: string;
  readonly isChosen?: boolean;
  readonly choose: () => void;
  /** Lines below the title. Each is an `EllipsisText` with the class "note". */
  readonly notes?: ReactNode;
  /** Buttons at the right. */
  readonly children?: ReactNode;
}

export const PanelEntry = ({
  icon,
  picture,
  iconColor,
  title,
  isChosen = false,
  choose,
  notes,
  children,
}: PanelEntryProps) => {
  const Icon = isChosen ? Check : icon;
  return (
    <li className={isChosen ? 'chosen' : undefined}>
      <ButtonBase className="entry" aria-current={isChosen || undefined} onClick={choose}>
        {picture ??
          (Icon && <Icon size={18} style={{ color: isChosen ? undefined : iconColor }} aria-hidden />)}
        <span>
          <EllipsisText className={picture ? 'marked' : undefined}>{title}</EllipsisText>
          {notes}
        </span>
      </ButtonBase>
      {children}
    </li>
  );
};
