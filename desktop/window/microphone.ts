import type { DesktopShell, StudioWindow } from '../shell/desktop-shell'

const ALLOW = 0
const CANCEL = 1

/** Each recording asks the person. Whatever else the page could want of the computer is refused without a question. */
export async function askForMicrophone(
  shell: Pick<DesktopShell, 'ask'>,
  window: Pick<StudioWindow, 'allowMicrophone'>,
): Promise<boolean> {
  const { button } = await shell.ask({
    type: 'question',
    message: 'Allow microphone recording?',
    detail: 'Quobrix uses your microphone only when you start a recording.',
    buttons: ['Allow', 'Cancel'],
    defaultButton: CANCEL,
    cancelButton: CANCEL,
  })
  await window.allowMicrophone(button === ALLOW)
  return button === ALLOW
}
