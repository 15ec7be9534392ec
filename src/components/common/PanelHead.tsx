import { styled } from '@mui/material/styles';
import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { AppIconButton } from './AppIconButton';
import { CutText } from './CutText';

const Head = styled('header')(({ theme: { look, typography } }) => ({
  ...typography.h6,
  flexShrink: 0,
  display: 'flex',
  alignItems: 'center',
  gap: 6,
  minHeight: look.size.topBar,
  padding: `0 ${look.size.rightRailCentre - look.size.iconButton / 2}px 0 ${look.size.panelPadding}px`,
  '&.withPicture': { minHeight: 64 },
  '& > .picture': { display: 'flex', marginRight: 8 },
  '& > .back': { margin: '0 4px 0 -8px' },
  '& > h2': { ...typography.h6, flex: 1, margin: 0 },
}));

interface PanelHeadProps {
  readonly title: ReactNode;
  /** Of what the panel tells about: 34 px. */
  readonly picture?: ReactNode;
  /** Leads from a detail to the panel's first page. */
  readonly back?: () => void;
  /** Icon buttons. */
  readonly children?: ReactNode;
}

/** The first line of every panel: what it is about, and what can be done with that. */
export const PanelHead = ({ title, picture, back, children }: PanelHeadProps) => (
  <Head className={picture ? 'withPicture' : undefined}>
    {back && (
      <span className="back">
        <AppIconButton title="Назад" icon={<ArrowLeft />} clickAction={back} />
      </span>
    )}
    {picture && <span className="picture">{picture}</span>}
    <CutText as="h2">{title}</CutText>
    {children}
  </Head>
);
