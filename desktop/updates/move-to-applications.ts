/*
 * Offers to move the app into the Applications folder and hands over to the moved copy. The offer
 * leads to `moveToApplications`, which passes `mayReplace` along as a callback for a copy that is
 * in the way. Failures end in a message and false, so a caller can carry on with this copy.
 */
import { createLogger } from '@/base/logger'
import type { DesktopShell } from '../shell/desktop-shell'
import { tellPerson } from '../shell/tell'

type MoveShell = Pick<DesktopShell, 'application' | 'ask'>
/** Ends this copy of the app and opens the other one. */
type TakeOver = (app: string) => void

/**
 * Index of the agreeing button, which has to stay first in both questions below.
 */
const MOVE_OR_REPLACE = 0

const log = createLogger('Updates')

/** Answers whether the app was moved. */
export async function offerMoveToApplications(
  shell: MoveShell,
  takeOver: TakeOver,
  dontAsk: boolean,
  rememberDontAsk: () => unknown,
): Promise<boolean> {
  if (!shell.application || shell.application.isInApplications || dontAsk) return false
  const { button, isChecked } = await shell.ask({
    type: 'question',
    message: 'Move Quobrix Studio to your Applications folder?',
    detail:
      'Quobrix Studio keeps itself up to date from the Applications folder. Your projects stay where they are.',
    buttons: ['Move to Applications', 'Not now'],
    defaultButton: MOVE_OR_REPLACE,
    cancelButton: 1,
    checkbox: 'Do not ask again',
  })
  // The checkbox counts only when the person declines; moving ignores it.
  if (button === MOVE_OR_REPLACE) return moveToApplications(shell, takeOver)
  if (isChecked) await rememberDontAsk()
  return false
}

export async function moveToApplications(shell: MoveShell, takeOver: TakeOver): Promise<boolean> {
  try {
    const moved = await shell.application?.moveToApplications((isRunning) => mayReplace(shell, isRunning))
    // Undefined means that nothing was moved, for example because the person kept the other copy.
    // That is no failure, so no message follows.
    if (moved === undefined) return false
    // Inside the try as well: if the takeover throws, the person gets the same message.
    takeOver(moved)
    return true
  } catch (error) {
    log.warn('desktop.move.failed', (error as Error).message)
    await tellPerson(
      shell,
      'warning',
      'Quobrix Studio could not be moved',
      'Drag Quobrix Studio into your Applications folder, then open it from there.',
    )
    return false
  }
}

async function mayReplace(shell: MoveShell, isRunning: boolean): Promise<boolean> {
  // A running copy is never replaced, so the person is told to quit it and isn't asked.
  if (isRunning) {
    await tellPerson(
      shell,
      'warning',
      'Quobrix Studio is already open from Applications',
      'Quit that copy, then open this one again to replace it.',
    )
    return false
  }
  const { button } = await shell.ask({
    type: 'question',
    message: 'Replace Quobrix Studio in Applications?',
    detail:
      'The copy in your Applications folder is replaced with this one. Your projects and settings stay as they are.',
    buttons: ['Replace', 'Cancel'],
    defaultButton: MOVE_OR_REPLACE,
    cancelButton: 1,
  })
  return button === MOVE_OR_REPLACE
}
