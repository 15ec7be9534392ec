import { useTheme } from '@mui/material/styles';

/** Shows from which edge a distance is measured. Drawn for the left edge and rotated for the others. */
function PlacementIcon({ turn }: { readonly turn: number }) {
  const { look } = useTheme();
  return (
    <svg
      width={20}
      height={20}
      viewBox="0 0 20 20"
      fill="none"
      stroke={look.icon.rest}
      strokeWidth={1.5}
      style={{ flexShrink: 0, marginRight: 6, transform: `rotate(${turn}deg)` }}
      aria-hidden
    >
      <path d="M3 2v16M7.5 6.5h8v7h-8z" />
    </svg>
  );
}

export const VerticalPlacementIcon = ({ isFromBottom }: { readonly isFromBottom: boolean }) => (
  <PlacementIcon turn={isFromBottom ? -90 : 90} />
);

export const HorizontalPlacementIcon = ({ isFromRight }: { readonly isFromRight: boolean }) => (
  <PlacementIcon turn={isFromRight ? 180 : 0} />
);
