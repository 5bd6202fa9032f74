/*
 * Starts the harness on a workspace with two media, a text file at its root and a symlink to that
 * file, then checks that the address handed out serves its film while names guessed beside it
 * fail.
 */
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { startHarness } from './engine-input'
import { makeFolder } from './workspace-fixture'

it('serves other programs of this machine nothing that only the page was told of', async () => {
  const workspace = makeFolder({
    'dist/headless.html': '',
    'media/clip/clip.mp4': 'film',
    'media/other/other.mp4': 'private',
    'secret.txt': 'secret',
  })
  symlinkSync(join(workspace, 'secret.txt'), join(workspace, 'media/clip/a.mp4'))
  const { mediaUrlOf, closeServers } = await startHarness({ workspace, distDir: join(workspace, 'dist') })
  onTestFinished(closeServers)
  const address = mediaUrlOf('clip')!
  expect(await (await fetch(address)).text()).toBe('film')
  // URL parsing leaves %2f encoded, so the last guess stays one path segment.
  for (const guess of ['clip', 'other', 'a.mp4', '..%2f..%2fsecret.txt']) {
    expect((await fetch(new URL(guess, address))).ok, guess).toBe(false)
  }
})
