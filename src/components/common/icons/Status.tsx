import { styled, useTheme } from '@mui/material/styles';
import { Check, CircleCheck, CircleX, Info, type LucideIcon, RotateCcw, TriangleAlert } from 'lucide-react';
import type { Look } from '../../theme/theme';

/** The states of an operation or a check. Each has an icon of its own shape, so that they can be told apart without colours. */
export type Status = keyof Look['status'];

const ICONS: Readonly<Record<Status, LucideIcon>> = {
  good: CircleCheck,
  bad: CircleX,
  warning: TriangleAlert,
  done: Check,
  working: RotateCcw,
  info: Info,
};

export function StatusIcon({ status, size = 18 }: { readonly status: Status; readonly size?: number }) {
  const { look } = useTheme();
  const Icon = ICONS[status];
  const color = status === 'info' ? look.status.info.iconColor : look.status[status].text;
  return (
    <Icon
      size={size}
      strokeWidth={size > 16 ? undefined : 2}
      color={color}
      className={status === 'working' ? 'turning' : undefined}
      style={{ flexShrink: 0 }}
      aria-hidden
    />
  );
}

const Line = styled('span')(({ theme: { look, typography } }) => ({
  ...typography.caption,
  display: 'inline-flex',
  alignItems: 'center',
  gap: 6,
  height: look.size.statusTag,
  padding: '0 8px 0 6px',
  border: '1px solid transparent',
  borderRadius: look.radius.small,
  fontWeight: 500,
  whiteSpace: 'nowrap',
  '& svg': { color: 'currentColor' },
  '&.working, &.info': { fontWeight: 400, color: look.status.working.text },
}));

/** Icon and text for the state of a table row. The states `working` and `info` have no coloured box. */
export function StatusTag({ status, text }: { readonly status: Status; readonly text: string }) {
  const { look } = useTheme();
  const colours = look.status[status];
  const Icon = ICONS[status];
  return (
    <Line
      className={status}
      style={
        'tint' in colours
          ? { color: colours.textOnTint, backgroundColor: colours.tint, borderColor: colours.line }
          : undefined
      }
    >
      <Icon size={14} strokeWidth={2} className={status === 'working' ? 'turning' : undefined} aria-hidden />
      {text}
    </Line>
  );
}
