import { setTimeout } from 'node:timers/promises';
import { loadAllContainers } from '../keyContainers';
import { CertStore } from './CertStore';

/**
 * Test process that imports a PKCS#12 file, prints "imported", and ends when another process has deleted its certificates and
 * keys.
 */
const [path, password] = process.argv.slice(2);
const store = new CertStore();
await store.importCertificate({ path, password });
console.log('imported');
while (store.items.length > 0 || loadAllContainers().length > 0) await setTimeout(10);
