import { styled } from '@mui/material/styles';
import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { ignoreDoubleClick } from '../actions/ignoreDoubleClick';
import { AppIconButton } from '../actions/AppIconButton';
import { theme } from '../../theme/theme';
import { EllipsisText } from '../text/EllipsisText';

const { rightRailCentre, iconButton } = theme.look.size;
/** The last button stands below the window's close button. */
const END = rightRailCentre - iconButton / 2;

const Head = styled('header')(({ theme: { look, palette, typography } }) => ({
  ...typography.h6,
  flexShrink: 0,
  display: 'flex',
  alignItems: 'center',
  gap: 6,
  minHeight: look.size.topBar,
  padding: `0 ${END}px 0 ${look.size.panelPadding}px`,
  '&.withPicture': { minHeight: 64 },
  '& > .picture': { display: 'flex', marginRight: 8 },
  '& > .back': { margin: '0 4px 0 -8px' },
  '&:has(.note)': { padding: `10px ${END}px 16px ${look.size.panelPadding}px` },
  '& > .texts': { flex: 1, minWidth: 0 },
  // Without buttons it ends where the texts below it do.
  '& > .texts:last-child': { marginRight: look.size.panelPadding - END },
  '& h2': { ...typography.h6, margin: 0 },
  '& .note': { ...typography.caption, margin: 0, color: palette.text.secondary, overflowWrap: 'anywhere' },
}));

interface PanelHeadProps {
  readonly title: ReactNode;
  /** What explains the title, such as why a signature does not hold. */
  readonly note?: ReactNode;
  /** Of what the panel tells about: 34 px. */
  readonly picture?: ReactNode;
  /** Leads from a detail to the panel's first page. */
  readonly back?: () => void;
  /** Icon buttons. */
  readonly children?: ReactNode;
}

/** The first line of every panel: what it is about, and what can be done with that. */
export const PanelHead = ({ title, note, picture, back, children }: PanelHeadProps) => (
  <Head className={picture ? 'withPicture' : undefined} {...ignoreDoubleClick}>
    {back && (
      <span className="back">
        <AppIconButton title="Назад" icon={<ArrowLeft />} clickAction={back} />
      </span>
    )}
    {picture && <span className="picture">{picture}</span>}
    <div className="texts">
      <EllipsisText as="h2">{title}</EllipsisText>
      {note && <p className="note">{note}</p>}
    </div>
    {children}
  </Head>
);
