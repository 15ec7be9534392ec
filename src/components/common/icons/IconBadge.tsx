import { styled, useTheme } from '@mui/material/styles';
import { Check, type LucideIcon, Minus, X } from 'lucide-react';
import type { ReactNode } from 'react';

/** "missing" means that there is no verdict because something is missing, such as the signed document. */
export type Badge = 'good' | 'bad' | 'missing';

const ICONS: Readonly<Record<Badge, LucideIcon>> = { good: Check, bad: X, missing: Minus };

const Frame = styled('span')({ position: 'relative', display: 'inline-flex', flexShrink: 0 });

const Disc = styled('span')({
  position: 'absolute',
  right: -6,
  bottom: -4,
  display: 'grid',
  placeItems: 'center',
  borderRadius: '50%',
  color: '#fff',
  // The rim has the background colour of the table row.
  boxShadow: '0 0 0 2px var(--surface, #fff)',
});

interface IconBadgeProps {
  readonly badge: Badge;
  /** In pixels: 15 for files, 12 for certificates. */
  readonly size?: number;
  readonly children: ReactNode;
}

/** Shows a verdict at the corner of an icon. The same verdict must also be shown as text, beside the icon or in a tooltip. */
export function IconBadge({ badge, size = 15, children }: IconBadgeProps) {
  const { look } = useTheme();
  const { good, bad, warning } = look.status;
  const color = { good: good.text, bad: bad.badge, missing: warning.badge }[badge];
  const Icon = ICONS[badge];
  return (
    <Frame>
      {children}
      <Disc style={{ width: size, height: size, backgroundColor: color }}>
        <Icon size={size - 4} strokeWidth={3.5} aria-hidden />
      </Disc>
    </Frame>
  );
}
