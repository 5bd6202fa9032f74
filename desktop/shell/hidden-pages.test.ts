/*
 * Checks that a pending `load` fails with the same words whether its own page is closed or the
 * whole browser ends. A loopback server leaves an image unanswered, which holds back the `load`
 * event.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { startLoopbackServer } from '@/headless/lib/loopback-server'
import { startHiddenPages } from './hidden-pages'

it('ends every wait for a page that closes, or whose browser does', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quobrix-hidden-'))
  const pages = await startHiddenPages(folder)
  let noteWait = () => {}
  const server = await startLoopbackServer({ 'Content-Type': 'text/html' }, async (path, _, response) => {
    // The response stays open, so the page goes on loading.
    if (path === '/') response.end('<img src="never">')
    else noteWait()
  })
  const loadForEver = async () => {
    const isWaiting = new Promise<void>((resolve) => {
      noteWait = resolve
    })
    const page = await pages.openHiddenPage({ width: 640, height: 480 })
    const end = page.load(server.base).catch(({ message }: Error) => message)
    // Goes on only when the image was asked for, so that the close meets a `load` already under
    // way.
    await isWaiting
    return { page, end }
  }

  const closed = await loadForEver()
  const left = await loadForEver()
  await closed.page.close()
  expect(await closed.end).toBe('The page has closed.')
  await pages.close()
  expect(await left.end).toBe('The page has closed.')
  await server.close()
  await rm(folder, { recursive: true })
})
