import { styled } from '@mui/material/styles';
import { type FocusEvent, type ReactNode, useLayoutEffect, useRef } from 'react';

const LABEL_WIDTH = 112;

const Row = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  flexShrink: 0,
  display: 'flex',
  minHeight: look.size.formRow,
  padding: `0 24px 0 ${look.size.textStart}px`,
  borderBottom: `1px solid ${look.line.soft}`,
  backgroundColor: palette.background.paper,
  '& > .label': {
    flexShrink: 0,
    width: LABEL_WIDTH,
    lineHeight: `${look.size.formRow - 1}px`,
    color: palette.text.secondary,
  },
  '& > .content': {
    flex: 1,
    minWidth: 0,
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    padding: '7px 0',
  },
  '& > .end': {
    flexShrink: 0,
    display: 'flex',
    alignItems: 'center',
    gap: 8,
    height: look.size.formRow - 1,
    marginLeft: 16,
  },
}));

interface FormRowProps {
  readonly label: string;
  /** At the right end of the row. */
  readonly end?: ReactNode;
  readonly children: ReactNode;
}

/** One of the lines above the files that say what happens to them. */
export function FormRow({ label, end, children }: FormRowProps) {
  const row = useRef<HTMLDivElement>(null);
  /** Where in the row the focus was last. */
  const focused = useRef<{ readonly element: Element; readonly place: number }>(undefined);
  const stops = (): HTMLElement[] => [
    ...row.current!.querySelectorAll<HTMLElement>('input, button, [tabindex="0"]'),
  ];
  const remember = ({ target }: FocusEvent<HTMLElement>): void => {
    focused.current = { element: target, place: stops().indexOf(target) };
  };
  // A chip that was removed takes the focus along: the next one gets it.
  useLayoutEffect(() => {
    const last = focused.current;
    if (!last || last.element.isConnected) return;
    focused.current = undefined;
    if (document.activeElement !== document.body) return;
    const next = stops();
    const isField = next[last.place] instanceof HTMLInputElement;
    // A field would open its list over the rows below.
    next[isField && last.place > 0 ? last.place - 1 : last.place]?.focus();
  });
  return (
    <Row ref={row} role="group" aria-label={label} onFocus={remember}>
      <span className="label">{label}</span>
      <div className="content">{children}</div>
      {end && <div className="end">{end}</div>}
    </Row>
  );
}
