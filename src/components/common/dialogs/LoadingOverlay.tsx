import Box from '@mui/material/Box';
import CircularProgress from '@mui/material/CircularProgress';
import Typography from '@mui/material/Typography';

interface LoadingOverlayProps {
  readonly message?: string;
  /** "fixed" covers the window below its tabs, "absolute" the element that contains the overlay. */
  readonly variant?: 'fixed' | 'absolute';
  /** Does not darken what is behind the overlay. */
  readonly disableBackground?: boolean;
}

/** Covers the window or an element while it cannot be used, and shows that an operation is running. */
export const LoadingOverlay = ({
  message,
  variant = 'fixed',
  disableBackground = false,
}: LoadingOverlayProps) => (
  <Box
    role="status"
    sx={{
      position: variant,
      inset: variant === 'fixed' ? ({ look }) => `${look.size.tabStrip}px 0 0` : 0,
      zIndex: 'modal',
      display: 'grid',
      placeItems: 'center',
      backgroundColor: disableBackground ? undefined : 'rgba(40,40,42,.32)',
    }}
  >
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 2,
        p: 2,
        borderRadius: '6px',
        backgroundColor: 'background.paper',
        boxShadow: 1,
      }}
    >
      <CircularProgress aria-label={message ?? 'Загрузка'} />
      {message && <Typography variant="body1">{message}</Typography>}
    </Box>
  </Box>
);
