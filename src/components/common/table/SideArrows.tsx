import { styled } from '@mui/material/styles';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { RefObject } from 'react';
import { AppIconButton } from '../actions/AppIconButton';
import { useHiddenSides } from '../useHiddenSides';

/** Lies over its edge of the table. */
const Holder = styled('span')(({ theme: { look } }) => ({
  position: 'absolute',
  top: `calc(50% - ${look.size.iconButton / 2}px)`,
  borderRadius: '50%',
  boxShadow: look.shadow.floating,
  backgroundColor: look.surface.paper,
}));

/** Lead to the columns that have no room. They stand beside the grid, which holds rows alone. */
export function SideArrows({ scroller }: { readonly scroller: RefObject<HTMLElement | null> }) {
  const hidden = useHiddenSides(scroller);
  const scrollTo = (left: number): void => scroller.current!.scrollTo({ left, behavior: 'smooth' });
  return (
    <>
      {hidden.left && (
        <Holder style={{ left: 8 }}>
          <AppIconButton title="К первым столбцам" icon={<ChevronLeft />} clickAction={() => scrollTo(0)} />
        </Holder>
      )}
      {hidden.right && (
        <Holder style={{ right: 8 }}>
          <AppIconButton
            title="К последним столбцам"
            icon={<ChevronRight />}
            clickAction={() => scrollTo(scroller.current!.scrollWidth)}
          />
        </Holder>
      )}
    </>
  );
}
