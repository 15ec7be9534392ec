interface Collection<Member> {
  readonly length: number;
  items(index: number): Member;
}

/** Returns the items of a collection of the crypto module as an array, because the collection itself is not iterable. */
export const membersOf = <Member>(collection: Collection<Member>): Member[] =>
  Array.from({ length: collection.length }, (_, index) => collection.items(index));
