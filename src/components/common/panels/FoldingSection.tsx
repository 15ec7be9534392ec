/*
 * Wraps the MUI accordion as a flat section with a soft line below it. The accordion is
 * uncontrolled and keeps its open state itself, so a parent sets only the initial state and is not
 * told of changes. Closing unmounts the content after the transition, so input that must survive
 * has to be stored outside `children`.
 */
import Accordion from '@mui/material/Accordion';
import AccordionDetails from '@mui/material/AccordionDetails';
import AccordionSummary from '@mui/material/AccordionSummary';
import { styled } from '@mui/material/styles';
import Typography from '@mui/material/Typography';
import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';

/**
 * MUI draws its own divider in `::before`; it is hidden so that only the bottom border separates
 * sections.
 */
const Section = styled(Accordion)(({ theme: { look } }) => ({
  boxShadow: 'none',
  borderBottom: `1px solid ${look.line.soft}`,
  '&::before': { display: 'none' },
  '&.Mui-disabled': { backgroundColor: 'transparent' },
  '& .MuiAccordionSummary-root': {
    minHeight: look.size.formRow,
    padding: 0,
    '&.Mui-focusVisible': { backgroundColor: 'transparent', outlineOffset: look.focus.offsetInside },
  },
  '& .MuiAccordionSummary-content': { margin: '12px 0' },
  '& .MuiAccordionDetails-root': { padding: '0 0 24px' },
}));

interface FoldingSectionProps {
  readonly title: string;
  /** A line in grey below the title. */
  readonly note?: string;
  /**
   * Blocks opening and closing only: a section that is open stays open, and its content is not
   * disabled.
   */
  readonly disabled?: boolean;
  readonly isOpenAtFirst?: boolean;
  readonly children: ReactNode;
}

/** A section that the user can open and close, closed at first by default. `children` are rendered only while it is open. */
export const FoldingSection = ({ title, note, disabled, isOpenAtFirst, children }: FoldingSectionProps) => (
  <Section
    square
    disableGutters
    disabled={disabled}
    defaultExpanded={isOpenAtFirst}
    slotProps={{ transition: { unmountOnExit: true } }}
  >
    <AccordionSummary expandIcon={<ChevronDown size={18} />}>
      <div>
        <Typography variant="body1" sx={{ fontWeight: 500 }}>
          {title}
        </Typography>
        {note && (
          <Typography variant="caption" color="textSecondary">
            {note}
          </Typography>
        )}
      </div>
    </AccordionSummary>
    <AccordionDetails>{children}</AccordionDetails>
  </Section>
);
