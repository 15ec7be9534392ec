/** The logo has the colour of the surrounding text. */
export const Logo = ({ size = 26 }: { readonly size?: number }) => (
  <svg viewBox="0 0 26 26" width={size} height={size} aria-hidden>
    <rect x="1" y="1" width="24" height="24" rx="5" fill="currentColor" />
    <path
      d="M8.5 6.5v13M17.5 6.5 9 13.6M12.2 11.2l5.6 8.3"
      fill="none"
      stroke="#fff"
      strokeWidth="2.4"
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  </svg>
);
