import { styled } from '@mui/material/styles';
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { EllipsisText } from '../../common/text/EllipsisText';

const Section = styled('section')(({ theme: { look, palette, typography } }) => ({
  borderTop: `1px solid ${look.line.soft}`,
  '&:last-of-type': { borderBottom: `1px solid ${look.line.soft}` },
  // Child selectors, because the unfolded content has its own headings and icons.
  '& > h3': { margin: 0 },
  '& > h3 > button': {
    ...typography.body2,
    display: 'flex',
    alignItems: 'center',
    width: '100%',
    height: look.size.menuRow,
    padding: 0,
    border: 0,
    background: 'none',
    color: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
  },
  '& > h3 .label': { width: 180, flexShrink: 0, color: palette.text.secondary },
  '& > h3 .summary': { flex: 1 },
  '& > h3 svg': { flexShrink: 0, margin: '0 12px 0 8px', color: look.icon.quiet },
  '& > h3 > [aria-expanded=true] svg': { transform: 'rotate(180deg)' },
  '& > .facts': { padding: '4px 0 20px' },
  '& > .facts > section': { marginTop: 16 },
}));

/** Container for the `FoldedFacts` at the end of a report. */
export const FoldedSections = styled('div')({ marginTop: 16 });

interface FoldedFactsProps {
  readonly title: string;
  /** The most important value, shown beside the title while the section is folded. */
  readonly summary: ReactNode;
  readonly children: ReactNode;
}

/** Section of a report that is folded at first, because few people need it. */
export function FoldedFacts({ title, summary, children }: FoldedFactsProps) {
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  return (
    <Section aria-labelledby={id}>
      <h3>
        <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <span id={id} className="label">
            {title}
          </span>
          <EllipsisText className="summary">{!isOpen && summary}</EllipsisText>
          <ChevronDown size={18} aria-hidden />
        </button>
      </h3>
      {isOpen && <div className="facts">{children}</div>}
    </Section>
  );
}
