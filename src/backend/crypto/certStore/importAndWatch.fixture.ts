import { setTimeout } from 'node:timers/promises';
import { loadAllContainers } from '../keyContainers';
import { CertStore } from './CertStore';

/** A process that imports a PKCS#12 file, tells so, and ends when another one has removed all of it. */
const [path, password] = process.argv.slice(2);
const store = new CertStore();
await store.importCertificate({ path, password });
console.log('imported');
while (store.items.length > 0 || loadAllContainers().length > 0) await setTimeout(10);
