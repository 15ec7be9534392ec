/*
 * Draws grey bars in the shape of a list row or of a grid of pairs, marked with `aria-busy` while
 * the real content is loading.
 */
import Skeleton from '@mui/material/Skeleton';
import { styled } from '@mui/material/styles';

/** Placeholders for parts of a report that are still loading. */

const Item = styled('div')({
  display: 'flex',
  gap: 16,
  padding: '12px 16px',
  '& > .lines': { flex: 1 },
});

export const SkeletonListItem = () => (
  <Item aria-busy>
    <Skeleton variant="circular" width={24} height={24} />
    <div className="lines">
      <Skeleton height={18} />
      <Skeleton height={18} width="60%" />
    </div>
  </Item>
);

const Pairs = styled('div')({
  display: 'grid',
  gridTemplateColumns: '40% 40%',
  gap: '10px 20px',
});

/**
 * With two columns this makes 12 bars, so change the factor below together with
 * `gridTemplateColumns`.
 */
const ROWS = 6;

export const MchdPropertiesSkeleton = () => (
  <Pairs aria-busy>
    {Array.from({ length: ROWS * 2 }, (_, index) => (
      <Skeleton key={index} height={18} />
    ))}
  </Pairs>
);
