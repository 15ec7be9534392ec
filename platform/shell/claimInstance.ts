import type { Claim, Start } from './types';

export function claimInstance(_dataFolder: string, _start: Start): Promise<Claim> {
  return Promise.reject(new Error('not there yet'));
}
