import type { Area } from './area';

const modules = import.meta.glob<Area>('../*/register.{ts,tsx}', { eager: true, import: 'default' });

/** Every area of this build. A new one joins by its `register.ts`. */
export const areas: readonly Area[] = Object.values(modules);
