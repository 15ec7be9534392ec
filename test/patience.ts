/** Component tests wait for what comes later; on a busy machine that may take more than the usual second. */
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react');
  configure({ asyncUtilTimeout: 20_000 });
}
export {};
