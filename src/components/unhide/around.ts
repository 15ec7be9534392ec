export const SIDES = ['top', 'right', 'bottom', 'left'] as const;
export type Gaps = Readonly<Record<(typeof SIDES)[number], number>>;

/** What a part of a text has from all that it stands in. Sizes are pixels. */
export interface Around {
  readonly fontSize: number;
  /** Letters may not be smaller: a line through larger ones is so thick that it would cover them. */
  readonly smallest: number;
  readonly isUnderlined: boolean;
  readonly isStruck: boolean;
  readonly isRaised: boolean;
  /** How far the text is moved in. */
  readonly gaps: Gaps;
  /** Lines may break where the source of the text does. */
  readonly whiteSpace: 'normal' | 'kept' | 'pre';
  /** Each of its parts begins a line, whatever it is. */
  readonly areAllBlocks: boolean;
  readonly isList: boolean;
}

export const BEGINNING: Around = {
  fontSize: 14,
  smallest: 8,
  isUnderlined: false,
  isStruck: false,
  isRaised: false,
  gaps: { top: 0, right: 0, bottom: 0, left: 0 },
  whiteSpace: 'normal',
  areAllBlocks: false,
  isList: false,
};
