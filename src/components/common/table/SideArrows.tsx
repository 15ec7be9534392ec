import { styled } from '@mui/material/styles';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { RefObject } from 'react';
import { AppIconButton } from '../AppIconButton';
import { useHiddenSides } from '../useHiddenSides';

/** Takes no room, and stays at its edge of the table while that is scrolled. */
const Holder = styled('div')(({ theme: { look } }) => ({
  position: 'sticky',
  height: 0,
  '& > span': {
    position: 'absolute',
    bottom: `calc(var(--view) / 2 - ${look.size.iconButton / 2}px)`,
    borderRadius: '50%',
    boxShadow: look.shadow.floating,
    backgroundColor: look.surface.paper,
  },
}));

/** Lead to the columns that have no room. */
export function SideArrows({ scroller }: { readonly scroller: RefObject<HTMLElement | null> }) {
  const hidden = useHiddenSides(scroller);
  const scrollTo = (left: number): void => scroller.current!.scrollTo({ left, behavior: 'smooth' });
  return (
    <>
      {hidden.left && (
        <Holder style={{ left: 8, alignSelf: 'flex-start' }}>
          <span>
            <AppIconButton title="К первым столбцам" icon={<ChevronLeft />} clickAction={() => scrollTo(0)} />
          </span>
        </Holder>
      )}
      {hidden.right && (
        <Holder style={{ right: 8, alignSelf: 'flex-end' }}>
          <span style={{ right: 0 }}>
            <AppIconButton
              title="К последним столбцам"
              icon={<ChevronRight />}
              clickAction={() => scrollTo(scroller.current!.scrollWidth)}
            />
          </span>
        </Holder>
      )}
    </>
  );
}
