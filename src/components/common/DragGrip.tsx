import { styled } from '@mui/material/styles';
import { GripVertical } from 'lucide-react';

const Grip = styled('span')(({ theme: { look } }) => ({
  display: 'flex',
  flexShrink: 0,
  cursor: 'grab',
  color: look.icon.quiet,
}));

interface DragGripProps {
  /** What is moved, for screen readers. */
  readonly name: string;
  /** Up (-1) or down (1), by the arrow keys. */
  readonly onStep: (by: -1 | 1) => void;
}

/** By it an entry of a short list is dragged to another place; the entry itself is `draggable`. */
export const DragGrip = ({ name, onStep }: DragGripProps) => (
  <Grip
    role="button"
    tabIndex={0}
    aria-label={`${name}: переместить стрелками вверх и вниз`}
    onKeyDown={({ key }) => {
      if (key === 'ArrowUp') onStep(-1);
      if (key === 'ArrowDown') onStep(1);
    }}
  >
    <GripVertical size={18} />
  </Grip>
);
