/** The circle of every radio button, in the current colour. */
export const RadioDot = ({ isChosen = false }: { readonly isChosen?: boolean }) => (
  <svg width="18" height="18" viewBox="0 0 18 18" fill="none" aria-hidden>
    <circle cx="9" cy="9" r="8.5" stroke="currentColor" />
    {isChosen && <circle cx="9" cy="9" r="4" fill="currentColor" />}
  </svg>
);
