export { indexLetters } from './indexLetters';
