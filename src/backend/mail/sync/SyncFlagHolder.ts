export type SyncType = 'fast' | 'full' | 'initial';

/** By type of a new sync: the types of running syncs that block it. */
const KEPT_OUT_BY: Readonly<Record<SyncType, readonly SyncType[]>> = {
  fast: ['fast', 'initial'],
  full: ['full', 'initial'],
  initial: ['fast', 'full', 'initial'],
};

/** Prevents two syncs of the same type on one account, and any other sync during the initial one. */
export class SyncFlagHolder {
  private readonly underWay = new Map<number, Set<SyncType>>();

  setSyncFlag(accountId: number, value: boolean, type: SyncType): void {
    const runs = this.underWay.get(accountId) ?? new Set();
    if (value) runs.add(type);
    else runs.delete(type);
    this.underWay.set(accountId, runs);
  }

  /** True if a sync of this type must not start now. */
  getSyncFlag(accountId: number, type: SyncType): boolean {
    const runs = this.underWay.get(accountId);
    return KEPT_OUT_BY[type].some((one) => runs?.has(one));
  }
}

export const syncFlags = new SyncFlagHolder();
