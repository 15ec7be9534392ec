/*
 * A text button that folds and unfolds details. It holds no state, so the parent must change
 * `isOpen` in `onToggle`. The arrow turns by `aria-expanded`, which keeps it in step with what
 * screen readers announce.
 */
import { styled } from '@mui/material/styles';
import { ChevronDown } from 'lucide-react';

const Line = styled('button')(({ theme: { look, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  alignItems: 'center',
  gap: 6,
  marginTop: 8,
  padding: 0,
  border: 0,
  background: 'none',
  color: look.link.onPaper,
  cursor: 'pointer',
  '&[aria-expanded=true] svg': { transform: 'rotate(180deg)' },
}));

interface MoreButtonProps {
  readonly isOpen: boolean;
  readonly onToggle: () => void;
}

export const MoreButton = ({ isOpen, onToggle }: MoreButtonProps) => (
  <Line type="button" aria-expanded={isOpen} onClick={onToggle}>
    Подробнее
    <ChevronDown size={16} strokeWidth={2} aria-hidden />
  </Line>
);
