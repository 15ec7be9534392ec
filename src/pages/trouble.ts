const element = (id: string): HTMLElement => document.getElementById(id)!;

window.quorvex.getFromMain('trouble', (data) => {
  const { path, reason } = data as { path: string; reason: string };
  element('path').textContent = path;
  element('reason').textContent = reason;
});
for (const id of ['quit', 'setAside', 'retry']) {
  element(id).addEventListener('click', () => window.quorvex.sendToMain(id));
}
