/*
 * Exercises the claim that guards a film during its render, and the refusal of films that appeared
 * during a wait. Rivals are played by nested calls and by claim files written by hand, and file
 * ages are set rather than waited for.
 */
import { existsSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { makeFolder } from './lib/workspace-fixture'
import { noteWait, withOutputClaimed } from './output-claim'

it('keeps a second render off a film, of this process and of others, and leaves no folder for none', async () => {
  const folder = makeFolder()
  const film = join(folder, 'exports', 'reels', 'film.mp4')
  const second = () => withOutputClaimed(film, async () => 'second')
  await withOutputClaimed(film, async () => {
    await expect(second()).rejects.toThrow('Another command is rendering')
  })
  expect(existsSync(join(folder, 'exports'))).toBe(false)

  const claim = join(folder, '.film.mp4.rendering')
  // The parent process is alive, so its id stands for a holder still at work.
  writeFileSync(claim, String(process.ppid))
  const other = () => withOutputClaimed(join(folder, 'film.mp4'), async () => existsSync(claim))
  await expect(other()).rejects.toThrow('Another command is rendering')
  // An id without a process, our own id with no render running, and an empty file: none of them
  // holds the film once the claim is two seconds old.
  for (const deadHolder of [999_999_999, process.pid, '']) {
    writeFileSync(claim, String(deadHolder))
    utimesSync(claim, new Date(), Date.now() / 1000 - 2)
    expect([await other(), existsSync(claim)]).toEqual([true, false])
  }
})

it('replaces a film only when it was there before the command was given', async () => {
  const folder = makeFolder({ 'film.mp4': 'first' })
  const film = join(folder, 'film.mp4')
  const render = () => withOutputClaimed(film, async () => 'rendered')
  onTestFinished(() => noteWait(Date.now()))
  const writtenAt = (secondsAgo: number) => utimesSync(film, new Date(), Date.now() / 1000 - secondsAgo)

  // The wait spans the last 60 seconds: 30 seconds ago falls inside it, 90 before it, and -1 after
  // its end.
  noteWait(Date.now() - 60_000)
  writtenAt(30)
  await expect(render()).rejects.toThrow('while this one waited')
  writtenAt(90)
  expect(await render()).toBe('rendered')
  writtenAt(-1) // by an earlier step of the same command
  expect(await render()).toBe('rendered')
})
