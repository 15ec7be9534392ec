/*
 * Turns the server certificate of a web service into a one-line verdict on its connection. The
 * boolean from isServiceCertificateValid picks the icon, its colour and the wording together, so
 * the three always agree. No live connection is examined here. The line layout is exported
 * separately, so that other verdicts can be shown in the same form.
 */
import { styled, useTheme } from '@mui/material/styles';
import { LockKeyhole, LockKeyholeOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import type { PkiItem } from '../../types/pkiItem';
import { isServiceCertificateValid } from './resourceVerdict';

/**
 * `minWidth: 0` lets the text shrink below its longest word, and `overflowWrap` then breaks that
 * word instead of letting it run out of a narrow panel.
 */
const Line = styled('div')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  alignItems: 'flex-start',
  gap: 10,
  '& > svg': { flexShrink: 0 },
  '& > div': { minWidth: 0, overflowWrap: 'anywhere' },
  '& .broken': { color: palette.error.main },
  '& .reason': { color: palette.text.secondary },
}));

export const VerdictLine = ({
  icon,
  children,
}: {
  readonly icon: ReactNode;
  readonly children: ReactNode;
}) => (
  <Line>
    {icon}
    <div>{children}</div>
  </Line>
);

interface ConnectionSecurityStatusProps {
  /** The server certificate of the web service. */
  readonly certificate: PkiItem | undefined;
}

/** Shows whether the connection to a web service is encrypted and trusted. */
export function ConnectionSecurityStatus({ certificate }: ConnectionSecurityStatusProps) {
  const { look, palette } = useTheme();
  const isSafe = isServiceCertificateValid(certificate);
  const Icon = isSafe ? LockKeyhole : LockKeyholeOpen;
  return (
    <VerdictLine
      icon={<Icon size={20} color={isSafe ? look.status.good.text : palette.text.secondary} aria-hidden />}
    >
      Соединение {isSafe ? 'защищено и данные передаются в зашифрованном виде' : 'не защищено'}
    </VerdictLine>
  );
}
