import Box from '@mui/material/Box';
import CircularProgress from '@mui/material/CircularProgress';
import Typography from '@mui/material/Typography';

interface LoadingOverlayProps {
  readonly message?: string;
  /** Over the whole window below its tabs, or over the element that it stands in. */
  readonly variant?: 'fixed' | 'absolute';
  /** What lies behind stays bright. */
  readonly disableBackground?: boolean;
}

/** Covers what cannot be used while something is under way. */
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
