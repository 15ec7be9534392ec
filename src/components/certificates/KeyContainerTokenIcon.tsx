import { useTheme } from '@mui/material/styles';

/** A USB token. It marks certificates whose private key is on this computer. */
export const KeyContainerTokenIcon = () => (
  <span role="img" aria-label="Есть закрытый ключ" data-tip="Есть закрытый ключ" style={{ display: 'flex' }}>
    <svg
      width={18}
      height={18}
      viewBox="0 0 18 18"
      fill="none"
      stroke={useTheme().look.certificate.invalid}
      strokeWidth={1.4}
      strokeLinecap="round"
      strokeLinejoin="round"
      style={{ transform: 'rotate(45deg)' }}
      aria-hidden
    >
      <rect x="5" y="6.5" width="8" height="10" rx="2" />
      <path d="M6.3 6.5V1.7h5.4v4.8M8 4h.01M10 4h.01" />
    </svg>
  </span>
);
