import { styled } from '@mui/material/styles';
import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { ignoreDoubleClick } from '../actions/ignoreDoubleClick';
import { AppIconButton } from '../actions/AppIconButton';
import { theme } from '../../theme/theme';
import { EllipsisText } from '../text/EllipsisText';

const { rightRailCentre, iconButton } = theme.look.size;
/** Right padding that puts the last button below the close button of the window. */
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
  // Without buttons, the title ends at the same edge as the texts below it.
  '& > .texts:last-child': { marginRight: look.size.panelPadding - END },
  '& h2': { ...typography.h6, margin: 0 },
  '& .note': { ...typography.caption, margin: 0, color: palette.text.secondary, overflowWrap: 'anywhere' },
}));

interface PanelHeadProps {
  readonly title: ReactNode;
  /** Explains the title, such as why a signature is invalid. */
  readonly note?: ReactNode;
  /** Icon or photo of what the panel shows, 34 to 40 px wide. */
  readonly picture?: ReactNode;
  /** Shows a back button, which leads from a page with details to the first page of the panel. */
  readonly back?: () => void;
  /** Icon buttons. */
  readonly children?: ReactNode;
}

/** The first line of every panel, with its title and its buttons. */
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
