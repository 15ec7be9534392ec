import { styled } from '@mui/material/styles';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { RefObject } from 'react';
import { AppIconButton } from '../actions/AppIconButton';
import { useHiddenSides } from '../useHiddenSides';

/** Floats over the left or right edge of the table. */
const Holder = styled('span')(({ theme: { look } }) => ({
  position: 'absolute',
  top: `calc(50% - ${look.size.iconButton / 2}px)`,
  borderRadius: '50%',
  boxShadow: look.shadow.floating,
  backgroundColor: look.surface.paper,
}));

/** Buttons that scroll to columns out of view. They are outside of the grid element, which may contain only rows. */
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
