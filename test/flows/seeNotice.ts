import type { Page } from 'playwright-core';

/** Waits for a notice in the events panel and deletes it there. Pop-ups are not checked: they disappear after 5 seconds. */
export async function seeNotice(page: Page, text: string | RegExp): Promise<void> {
  const foot = page.getByText('Перейти в журнал');
  const notice = page.getByRole('listitem').filter({ hasText: text }).first();
  const lists = page.getByRole('tablist', { name: 'Вкладки уведомлений' });
  const isSeen = (timeout: number) =>
    notice.waitFor({ timeout }).then(
      () => true,
      () => false,
    );
  const open = async () => {
    await page.getByRole('button', { name: /^События/ }).click();
    await foot.waitFor();
  };
  await open();
  for (let patienceMs = 500; patienceMs < 60_000 && !(await isSeen(patienceMs)); patienceMs *= 2) {
    // The panel closes when the program shows another tab.
    if (!(await foot.isVisible())) await open();
    // The panel has two lists: notices of the current tab and all others.
    for (const list of await lists.getByRole('tab', { selected: false }).all()) await list.click();
  }
  await notice.press('Delete');
  await page.getByRole('button', { name: 'Закрыть', exact: true }).click();
  await foot.waitFor({ state: 'hidden' });
}
