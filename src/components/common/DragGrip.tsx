import { styled } from '@mui/material/styles';
import { GripVertical } from 'lucide-react';

const Grip = styled('span')(({ theme: { look } }) => ({
  display: 'flex',
  flexShrink: 0,
  cursor: 'grab',
  color: look.icon.quiet,
}));

interface DragGripProps {
  /** Names the moved entry, for screen readers. */
  readonly name: string;
  /** Called on the arrow keys: -1 moves the entry up, 1 moves it down. */
  readonly onStep: (by: -1 | 1) => void;
}

/** The handle by which the user drags an entry of a short list. The entry itself must be `draggable`. */
export const DragGrip = ({ name, onStep }: DragGripProps) => (
  <Grip
    role="button"
    tabIndex={0}
    aria-label={`${name}: переместить стрелками вверх и вниз`}
    onKeyDown={(event) => {
      if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return;
      // Otherwise the panel would scroll too.
      event.preventDefault();
      onStep(event.key === 'ArrowUp' ? -1 : 1);
    }}
  >
    <GripVertical size={18} />
  </Grip>
);
