/*
 * Puts a question to the person and resolves to an answer, which is the cancel button when the
 * question ends without one. The studio's page is first given a short time to show that it
 * responds. If it does, the question is drawn there, and drawn again when the call fails. If it
 * stays silent, a separate small window is opened, found by its unique address, moved over the
 * studio and closed after the answer. An abort signal takes the question away in either case.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import { openAnotherWindow } from './browser-process'
import type { DevToolsSession } from './devtools'
import { closeQuestion, type DrawnAnswer, type DrawnQuestion, drawQuestion } from './drawn-question'
import { callInPage } from './page-call'
import type { ShownWindow } from './studio-window'
import { emptyPage } from './window-background'
import type { WindowPlace } from './window-place'

const PAGE_ANSWERS_MS = 2_000
const RETRY_MS = 250
const WINDOW_OPENS_MS = 10_000
const WINDOW_SIZE = { width: 460, height: 200 }

/** Asks in the studio's page or, when that hangs, in a window of its own. Whatever ends the question cancels it. */
export async function askPerson(
  window: ShownWindow,
  question: DrawnQuestion,
  signal?: AbortSignal,
): Promise<DrawnAnswer> {
  const cancelled = { button: question.cancelButton, isChecked: false, chosen: [] }
  // A closed window, a failure or a window that never appeared comes back as undefined and turns
  // into the cancelled answer.
  if (!(await answers(window))) return (await askInOwnWindow(window, question, signal)) ?? cancelled
  const close = () => void window.call(closeQuestion, undefined).catch(() => {})
  signal?.addEventListener('abort', close, { once: true })
  try {
    // Checked before each attempt, so a signal that was aborted earlier draws nothing and gives
    // the cancelled answer.
    while (!signal?.aborted && !window.isClosed) {
      try {
        // The await has to stay: without it a failed call would skip the catch below, and the
        // abort listener would be removed while the question is still open.
        return await window.call(drawQuestion, question)
      } catch {
        await delay(RETRY_MS) // the page was loaded again, and the question went with it
      }
    }
    return cancelled
  } finally {
    signal?.removeEventListener('abort', close)
  }
}

async function answers(window: Pick<ShownWindow, 'call'>): Promise<boolean> {
  // A rejection counts as a sign of life, since a page that hangs doesn't settle at all. The
  // retries in askPerson then deal with the failure.
  const answer = window.call(() => true, undefined).catch(() => true)
  return Promise.race([answer, delay(PAGE_ANSWERS_MS, false)])
}

/** Nothing when the person closes that window. */
async function askInOwnWindow(
  window: ShownWindow,
  question: DrawnQuestion,
  signal?: AbortSignal,
): Promise<DrawnAnswer | undefined> {
  const { browser: control } = window.browser
  // The random fragment changes nothing on the page, but makes the address unique, so findPage
  // can't take another window for this one.
  const url = `${emptyPage(window.place.isLight)}#${randomUUID()}`
  if (window.browser.isHeadless) await control.send('Target.createTarget', { url })
  else await openAnotherWindow(window.profile, url)
  const targetId = await findPage(control, url)
  if (targetId === undefined) return undefined
  const close = () => void control.send('Target.closeTarget', { targetId }).catch(() => {})
  signal?.addEventListener('abort', close, { once: true })
  try {
    const { windowId } = await control.send('Browser.getWindowForTarget', { targetId })
    await control.send('Browser.setWindowBounds', { windowId, bounds: inMiddleOf(window.place) })
    const page = await window.browser.attach(targetId)
    // Awaited here because the finally block closes the window; without the await it would vanish
    // before the person could answer.
    return await callInPage(page, targetId, drawQuestion, { ...question, fillsWindow: true })
  } catch {
    return undefined
  } finally {
    signal?.removeEventListener('abort', close)
    close()
  }
}

/**
 * For a studio window of 1280 by 800 at 100, 50 the result is left 100 + 410 = 510 and top 50 +
 * 300 = 350. An unknown position counts as 0, 0.
 */
function inMiddleOf({ left = 0, top = 0, width, height }: WindowPlace) {
  return {
    ...WINDOW_SIZE,
    left: left + Math.round((width - WINDOW_SIZE.width) / 2),
    top: top + Math.round((height - WINDOW_SIZE.height) / 2),
  }
}

/**
 * Asks for the list of targets about every 250 ms, for up to ten seconds, as the new window takes
 * a while to appear.
 */
async function findPage(browser: DevToolsSession, url: string): Promise<string | undefined> {
  const deadline = Date.now() + WINDOW_OPENS_MS
  while (Date.now() < deadline) {
    const { targetInfos } = await browser.send('Target.getTargets')
    const found = targetInfos.find((target) => target.url === url)
    if (found) return found.targetId
    await delay(RETRY_MS)
  }
  return undefined
}
