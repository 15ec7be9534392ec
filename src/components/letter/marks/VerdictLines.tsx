/*
 * Lays out a verdict as a status icon with its text beside it and the reasons below, aligned with
 * the text by a two-column grid.
 */
import { styled } from '@mui/material/styles';
import type { LetterVerdict } from '../../../shared/mail/letterVerdict';
import { StatusIcon } from '../../common/icons/Status';

const Lines = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'grid',
  gridTemplateColumns: '18px minmax(0, 1fr)',
  gap: '4px 8px',
  marginBottom: 12,
  '& > strong': { fontWeight: 500 },
  '& > .good': { color: look.status.good.text },
  '& > .bad': { color: look.status.bad.text },
  '& > p': { gridColumn: 2, margin: 0, color: palette.text.secondary },
}));

/**
 * The status doubles as class name; only "good" and "bad" have a colour of their own. Reasons
 * serve as keys, so they must differ from each other.
 */
export const VerdictLines = ({ verdict: { status, text, reasons } }: { readonly verdict: LetterVerdict }) => (
  <Lines>
    <StatusIcon status={status} />
    <strong className={status}>{text}</strong>
    {reasons.map((reason) => (
      <p key={reason}>{reason}</p>
    ))}
  </Lines>
);
