/*
 * Checks that a file offered by a render is caught whichever click starts its download, against an
 * emitter in place of the browser page. The stubbed `window` and the render share one click
 * counter, so the render's own click and later `redownload` calls count together.
 */
import { EventEmitter } from 'node:events'
import { expect, it, vi } from 'vitest'
import type { Page } from '../records'
import { renderToDownload } from './download'

/** A page whose downloads begin only at the given click of their link. */
function makePage({ startsAtClick, clicksLeft = 9 }: { startsAtClick: number; clicksLeft?: number }) {
  const events = new EventEmitter()
  let clicks = 0
  const click = () => {
    clicks++
    if (clicks === startsAtClick) events.emit('download', { url: () => 'blob:film' })
    return clicks <= clicksLeft
  }
  // `evaluate` below runs its callback in this process, so code meant for the page finds this
  // global.
  vi.stubGlobal('window', { quobrix: { downloadUrl: () => 'blob:film', redownload: click } })
  const page = Object.assign(events, {
    evaluate: async (run: (argument: unknown) => unknown, argument: unknown) => run(argument),
  }) as unknown as Page
  const render = async () => {
    events.emit('download', { url: () => 'blob:another' })
    click()
    return { fileName: 'film.mp4' }
  }
  return { events, catchFilm: () => renderToDownload(page, render, { graceMs: 10 }) }
}

it.each([1, 2, 3])('catches a download that begins at click %i', async (startsAtClick) => {
  const told = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  const { events, catchFilm } = makePage({ startsAtClick })
  expect((await catchFilm()).download.url()).toBe('blob:film')
  // The render makes click 1 itself, so a start at click 3 means two retries and two notices.
  expect(told).toHaveBeenCalledTimes(startsAtClick - 1)
  expect(events.listenerCount('download')).toBe(0)
  vi.restoreAllMocks()
})

it('gives up after three clicks, or when the link has expired', async () => {
  vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  await expect(makePage({ startsAtClick: 4 }).catchFilm()).rejects.toThrow(
    'No download of film.mp4 began after 3',
  )
  // Click 1 uses up the link, so the first retry, click 2, is answered with false.
  await expect(makePage({ startsAtClick: 4, clicksLeft: 1 }).catchFilm()).rejects.toThrow(
    'link of film.mp4 expired',
  )
  vi.restoreAllMocks()
})
