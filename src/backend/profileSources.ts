/** A set of signing, encryption and output settings, as the store keeps it. */
export type StoredProfile = Readonly<Record<string, unknown>>;

/** Where sign profiles of earlier generations of the product may lie, in the order in which they are offered. */
const sources: readonly (() => Promise<readonly StoredProfile[]>)[] = [];

export const earlierProfiles = async (): Promise<StoredProfile[]> =>
  (await Promise.all(sources.map((read) => read()))).flat();
