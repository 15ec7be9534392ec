/** Brings the first thing to correct into view as soon as it is marked: it may have been scrolled away, or lie on another page. */
export function showFirstFault(form: HTMLElement | null): void {
  requestAnimationFrame(() => form?.querySelector('.Mui-error')?.scrollIntoView({ block: 'center' }));
}
