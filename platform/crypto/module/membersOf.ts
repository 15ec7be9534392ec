interface Collection<Member> {
  readonly length: number;
  items(index: number): Member;
}

/** The certificates or signers in a collection of the crypto module, which cannot be looped over itself. */
export const membersOf = <Member>(collection: Collection<Member>): Member[] =>
  Array.from({ length: collection.length }, (_, index) => collection.items(index));
