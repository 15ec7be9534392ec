import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { TestAuthority, testWorld } from '../../platform/crypto/test/openssl';
import { askMain } from './requests';
import { Workstation } from './workstation';

it('says why a certificate is not valid, the same in the list to choose from, its details and its chain', async () => {
  const station = new Workstation();
  try {
    const path = join(station.home, 'файл.txt');
    writeFileSync(path, '1');
    const page = await station.start([path]);
    const { root, issuer, revocationLists, ivan, revoked, expired } = testWorld();
    const stranger = new TestAuthority({ subject: '/CN=Чужой УЦ' }).issue({ subject: '/CN=Чужой' });
    for (const [store, content] of [
      ['ROOT', root.certificate],
      ['CA', issuer.certificate],
      ...revocationLists.map((list) => ['CA', list] as const),
      ...[ivan, revoked, expired, stranger].map(({ certificate }) => ['AddressBook', certificate] as const),
    ] as const) {
      writeFileSync(path, content);
      await askMain(page, 'importCertificate', { path, store });
    }

    // No reload: the window notices new certificates by itself.
    await page.getByRole('switch', { name: 'Зашифровать' }).click();
    await page.getByPlaceholder('Выбрать сертификаты').last().click();
    // Wait for the four certificates above this entry. While they load, it moves, and the click would miss it.
    await page.getByRole('option').nth(4).waitFor();
    await page.getByText('Показать все сертификаты').click();
    const row = (name: string) => page.getByRole('row').filter({ hasText: name });
    for (const [name, reason] of [
      ['Отозванный', /^Сертификат отозван \d/],
      ['Просроченный', /^Срок действия истёк \d/],
      ['Чужой', /^Нет сертификата издателя «Чужой УЦ»: импортируйте/],
    ] as const) {
      await row(name).getByText(reason).waitFor();
      await row(name).getByRole('button').click();
      // The reason is shown twice: below the title and at the end of the chain.
      await page.getByText(reason).filter({ visible: true }).nth(1).waitFor();
      await page.getByRole('button', { name: 'Назад' }).click();
    }
    await expect.poll(() => row('Иванов').innerText()).not.toMatch(/отозван|истёк|Проверяется/);
  } finally {
    await station.end();
  }
});
