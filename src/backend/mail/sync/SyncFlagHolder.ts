export type SyncType = 'fast' | 'full' | 'initial';

/** Which runs under way keep a new one out. */
const KEPT_OUT_BY: Readonly<Record<SyncType, readonly SyncType[]>> = {
  fast: ['fast', 'initial'],
  full: ['full', 'initial'],
  initial: ['fast', 'full', 'initial'],
};

/** Keeps two runs of one kind, and any other run beside the first one of an account, off the same account. */
export class SyncFlagHolder {
  private readonly underWay = new Map<number, Set<SyncType>>();

  setSyncFlag(accountId: number, value: boolean, type: SyncType): void {
    const runs = this.underWay.get(accountId) ?? new Set();
    if (value) runs.add(type);
    else runs.delete(type);
    this.underWay.set(accountId, runs);
  }

  /** True when a run of this kind has to stay out. */
  getSyncFlag(accountId: number, type: SyncType): boolean {
    const runs = this.underWay.get(accountId);
    return KEPT_OUT_BY[type].some((one) => runs?.has(one));
  }
}

export const syncFlags = new SyncFlagHolder();
