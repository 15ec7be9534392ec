/*
 * Draws a resizable panel whose left edge can be dragged or moved with the arrow keys. Both ways
 * end in `change`, which fits the width between the limits, stores it and reports it through
 * `onWidth`. If the owner passes `width`, that value is shown, and the stored one steps in only
 * when it is missing.
 */
import { styled } from '@mui/material/styles';
import { Resizable } from 're-resizable';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { theme } from '../../theme/theme';

export interface SidePanelProps {
  /** For screen readers. */
  readonly label: string;
  readonly children: ReactNode;
  /** In pixels. Default: `least`. */
  readonly width?: number;
  readonly onWidth?: (width: number) => void;
  /** Minimum width in pixels. Default: 400. */
  readonly least?: number;
  /** Maximum width as a fraction of the window. Default: 0.6. */
  readonly most?: number;
}

const LEAST = theme.look.size.panelMin;
const KEY_STEP = 20;

const Panel = styled(Resizable)(({ theme: { look, palette } }) => ({
  flexShrink: 0,
  borderLeft: `1px solid ${look.line.strong}`,
  backgroundColor: palette.background.paper,
  '& > .content': { height: '100%', display: 'flex', flexDirection: 'column', overflow: 'hidden auto' },
  '& .edge': {
    width: '100%',
    height: '100%',
    '&:hover': { background: `linear-gradient(${look.line.control} 0 0) 50% / 1px 100% no-repeat` },
    '&:focus-visible': { outlineOffset: 0 },
  },
}));

/** A panel to the right of a list that shows the selected row. The user can drag its left edge. */
export function SidePanel({ label, children, width, onWidth, least = LEAST, most = 0.6 }: SidePanelProps) {
  // Reads `width` and `least` on the first render only. Later values of `width` act through
  // `current`.
  const [ownWidth, setOwnWidth] = useState(width ?? least);
  const current = width ?? ownWidth;

  function change(next: number): void {
    // The minimum is applied last, so it wins in a narrow window: with 400 px and 0.6, a window of
    // 500 px caps the width at 300, yet the result is 400.
    const fitting = Math.max(least, Math.min(next, window.innerWidth * most));
    setOwnWidth(fitting);
    onWidth?.(fitting);
  }

  function pressKey(event: KeyboardEvent): void {
    // The panel grows to the left, so the left arrow widens it.
    if (event.key === 'ArrowLeft') change(current + KEY_STEP);
    else if (event.key === 'ArrowRight') change(current - KEY_STEP);
    else return;
    // Keeps the arrows from also scrolling. Other keys have returned by now and keep their usual
    // effect.
    event.preventDefault();
  }

  return (
    <Panel
      size={{ width: current, height: 'auto' }}
      minWidth={least}
      maxWidth={`${most * 100}vw`}
      enable={{ left: true }}
      onResizeStop={(_event, _direction, element) => change(element.offsetWidth)}
      handleComponent={{
        left: (
          <div
            className="edge"
            role="separator"
            tabIndex={0}
            aria-orientation="vertical"
            aria-label="Ширина панели"
            aria-valuenow={Math.round(current)}
            aria-valuemin={least}
            onKeyDown={pressKey}
          />
        ),
      }}
    >
      <section className="content" aria-label={label}>
        {children}
      </section>
    </Panel>
  );
}
