import { askPerson } from './question'
import type { ShownWindow } from './studio-window'

const CHECK_MS = 10_000
/** A long task of the page is no hang. Nor is a computer that sleeps, which costs one check. */
const MISSED_CHECKS = 3

const BUTTONS = ['Keep Waiting', 'Reload', 'Quit']
const [WAIT, RELOAD] = [0, 1]

/** A page that hangs can't be closed: the person is asked in a window of its own. */
export function watchForHang(window: ShownWindow): void {
  let missed = 0
  let isChecking = false
  const timer = setInterval(async () => {
    if (isChecking) {
      missed++
      if (missed === MISSED_CHECKS) await ask()
      return
    }
    isChecking = true
    await window.call(() => true, undefined).catch(() => {})
    isChecking = false
    missed = 0
  }, CHECK_MS)
  window.onClosed(() => clearInterval(timer))

  async function ask(): Promise<void> {
    const { button } = await askPerson(window, {
      message: 'Quobrix Studio is not responding.',
      detail: 'Keep waiting, or lose what was not saved yet.',
      buttons: BUTTONS,
      defaultButton: WAIT,
      cancelButton: WAIT,
    })
    if (!isChecking) return // it has come back meanwhile
    if (button === WAIT) missed = 0
    else if (button === RELOAD) window.reload()
    else await window.close()
  }
}
