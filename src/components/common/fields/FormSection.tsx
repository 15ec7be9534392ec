import { styled } from '@mui/material/styles';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useId, useRef, useState } from 'react';
import { AppIconButton } from '../actions/AppIconButton';
import { InfoHint } from './InfoHint';

const Section = styled('section')(({ theme: { palette, typography } }) => ({
  ...typography.body2,
  '& > h2': { ...typography.body2, margin: '6px 0', color: palette.text.secondary },
  '& > h2 > span + span': { marginLeft: 8, verticalAlign: '-3px' },
  '& > .fields': { position: 'relative', minWidth: 0, maxWidth: 640 },
  '& > .fields > .fold': { position: 'absolute', top: 1, right: 0 },
  '& > .folding': { paddingRight: 44 },
  '&.folded, & > h2.closing': { cursor: 'pointer' },
  '& > .fields > .summary': { display: 'flex', alignItems: 'center', minHeight: 32 },
  '@container form (min-width: 1100px)': {
    display: 'grid',
    gridTemplateColumns: '180px minmax(0, 1fr)',
    columnGap: 12,
  },
}));

interface FormSectionProps {
  readonly title: string;
  /** Explains the section, in the tooltip of a question mark. */
  readonly hint?: string;
  /** Makes the section collapsible, and is shown instead of `children` while it is closed. */
  readonly summary?: ReactNode;
  readonly children: ReactNode;
}

/** Part of a form with its title. In a wide container named "form", the titles are in a column at the left. */
export function FormSection({ title, hint, summary, children }: FormSectionProps) {
  const id = useId();
  const [isOpen, setIsOpen] = useState(!summary);
  const isFolded = Boolean(summary) && !isOpen;
  const canFold = Boolean(summary) && isOpen;
  const section = useRef<HTMLElement>(null);
  const open = (): void => {
    setIsOpen(true);
    // The opened section may reach beyond the lower edge of the window.
    requestAnimationFrame(() => section.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));
  };
  // With the mouse, a click anywhere on a closed section opens it, and a click on its title closes it. The keyboard and screen
  // readers use the button.
  return (
    <Section
      ref={section}
      aria-labelledby={id}
      className={isFolded ? 'folded' : undefined}
      onClick={isFolded ? open : undefined}
    >
      <h2 className={canFold ? 'closing' : undefined} onClick={canFold ? () => setIsOpen(false) : undefined}>
        <span id={id}>{title}</span>
        {hint && <InfoHint about text={hint} />}
      </h2>
      <div className={summary ? 'fields folding' : 'fields'}>
        {/* The button comes before the fields, so that Tab leads from it into them. */}
        {summary && (
          <span className="fold">
            <AppIconButton
              title={isOpen ? 'Свернуть' : 'Развернуть'}
              name={`${title}: ${isOpen ? 'свернуть' : 'развернуть'}`}
              icon={isOpen ? <ChevronUp size={18} /> : <ChevronDown size={18} />}
              clickAction={() => (isOpen ? setIsOpen(false) : open())}
            />
          </span>
        )}
        {isOpen ? children : <div className="summary">{summary}</div>}
      </div>
    </Section>
  );
}
