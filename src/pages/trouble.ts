import type { StartupProblem } from '../types/StartupProblem';

const element = (id: string): HTMLElement => document.getElementById(id)!;

window.quorvex.getFromMain('trouble', (data) => {
  const { title, path = '', reason, copyOf = '', ways } = data as StartupProblem;
  element('title').textContent = title;
  element('path').textContent = path;
  element('path').parentElement!.hidden = path === '';
  element('reason').textContent = reason;
  element('copyOf').textContent = copyOf;
  for (const part of document.querySelectorAll<HTMLElement>('[data-way]')) {
    part.hidden = !ways.some((way) => way === part.dataset.way);
  }
  // A missing database file does not come back by itself, so do not advise the user to retry.
  if (ways.includes('beginAnew')) element('mayPass').hidden = true;
});
for (const button of document.querySelectorAll('button')) {
  button.addEventListener('click', () => window.quorvex.sendToMain(button.id));
}
