/*
 * Runs the offer to move against real folders in a temporary home, with a scripted shell in place
 * of dialogs. The `offer` helper builds the bundle from a program path, presses the given buttons
 * and hands back the questions asked along with the two mocks.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { findApplicationBundle } from '../shell/application-bundle'
import type { MessageBox } from '../shell/desktop-shell'
import { offerMoveToApplications } from './move-to-applications'

const NAME = 'Quobrix Studio.app'
let home: string
let program: string
let applications: string

// Each test gets its own home with the app under Downloads. The Applications folder is only named
// here, so a test can create it, or put something else there.
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'quobrix-move-'))
  onTestFinished(() => rmSync(home, { recursive: true, force: true }))
  applications = join(home, 'Applications')
  program = join(home, 'Downloads', NAME, 'Contents', 'Resources', 'quobrix.js')
  mkdirSync(join(program, '..'), { recursive: true })
  writeFileSync(program, 'this copy')
})

/** Answers each question with its button; the offer is the first. */
function offer(buttons: Record<string, number>, { dontAsk = false, from = program } = {}) {
  const asked: string[] = []
  const shell = {
    application: findApplicationBundle({ program: from, platform: 'darwin', applications: [applications] }),
    // A question that isn't listed gets button 0, which agrees. The checkbox is reported as ticked
    // each time, also for questions that have none.
    async ask({ message }: MessageBox) {
      asked.push(message)
      return { button: buttons[message] ?? 0, isChecked: true }
    },
  }
  const takeOver = vi.fn()
  const remember = vi.fn()
  const moved = offerMoveToApplications(shell, takeOver, dontAsk, remember)
  return moved.then((isMoved) => ({ isMoved, asked, takeOver, remember }))
}

const OFFER = 'Move Quobrix Studio to your Applications folder?'
const REPLACE = 'Replace Quobrix Studio in Applications?'
const movedProgram = () => join(applications, NAME, 'Contents', 'Resources', 'quobrix.js')

test('the app moves, and replaces a copy only when the person agrees', async () => {
  // An empty bundle folder is enough to count as a copy that is already there.
  mkdirSync(join(applications, NAME), { recursive: true })
  // The offer is accepted by default and only the replacement is cancelled, so both questions
  // appear.
  const refused = await offer({ [REPLACE]: 1 })
  expect(refused).toMatchObject({ isMoved: false, asked: [OFFER, REPLACE] })
  expect(existsSync(movedProgram())).toBe(false)

  const agreed = await offer({})
  expect(agreed.isMoved).toBe(true)
  expect(agreed.takeOver).toHaveBeenCalledExactlyOnceWith(join(applications, NAME))
  expect(readFileSync(movedProgram(), 'utf8')).toBe('this copy')
  // Started from its new place, the app has nothing to offer and asks nothing.
  expect(await offer({}, { from: movedProgram() })).toMatchObject({ isMoved: false, asked: [] })
})

test('the person is asked once, when they wish so', async () => {
  // Button 1 declines while the box is ticked, which is the case where the choice is remembered.
  const refused = await offer({ [OFFER]: 1 })
  expect(refused.remember).toHaveBeenCalledOnce()
  expect(await offer({}, { dontAsk: true })).toMatchObject({ isMoved: false, asked: [] })
})

test('what could not be moved stays, and says what to do', async () => {
  // A plain file where the folder belongs makes the move fail.
  writeFileSync(applications, 'no folder')
  const { isMoved, asked, takeOver } = await offer({})
  expect({ isMoved, asked }).toEqual({ isMoved: false, asked: [OFFER, 'Quobrix Studio could not be moved'] })
  expect(takeOver).not.toHaveBeenCalled()
  // The failed move must leave the original in place, since the person is told to drag it over by
  // hand.
  expect(existsSync(program)).toBe(true)
})
