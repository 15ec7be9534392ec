export { indexLetters } from './indexLetters';
export { mergeIndex } from './mergeIndex';
