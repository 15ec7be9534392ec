import { styled } from '@mui/material/styles';
import { type ElementType, useState } from 'react';
import { AppTooltip } from './AppTooltip';

const Line = styled('span')({
  display: 'block',
  minWidth: 0,
  overflow: 'hidden',
  textOverflow: 'ellipsis',
  whiteSpace: 'nowrap',
});

interface CutTextProps {
  readonly children: string;
  readonly component?: ElementType;
  readonly className?: string;
}

/** Keeps to one line and ends in "…" where there is no room; only then a tooltip shows the whole text. */
export function CutText({ children, component, className }: CutTextProps) {
  const [isCut, setIsCut] = useState(false);
  return (
    <AppTooltip title={isCut ? children : ''} placement="bottom-start">
      <Line
        as={component}
        className={className}
        onMouseEnter={({ currentTarget: { scrollWidth, clientWidth } }) =>
          setIsCut(scrollWidth > clientWidth)
        }
      >
        {children}
      </Line>
    </AppTooltip>
  );
}
