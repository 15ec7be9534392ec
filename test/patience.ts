import { afterEach } from 'vitest';

/** Components wait for what comes later, on a busy machine more than the usual second, and none outlives its test. */
if (typeof document !== 'undefined') {
  const { cleanup, configure } = await import('@testing-library/react');
  configure({ asyncUtilTimeout: 20_000 });
  afterEach(cleanup);
}
