import type { DesktopShell, MessageBox } from './desktop-shell'

/** Nothing to decide: the person reads it and goes on. */
export async function tellPerson(
  shell: Pick<DesktopShell, 'ask'>,
  type: MessageBox['type'],
  message: string,
  detail?: string,
): Promise<void> {
  await shell.ask({ type, message, detail, buttons: ['OK'], defaultButton: 0, cancelButton: 0 })
}
