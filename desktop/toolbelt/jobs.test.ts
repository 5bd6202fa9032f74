import { readdirSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { runForClient } from '@/headless/lib/progress'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { type CaptureWindow, openCaptureWindow } from './capture-window'
import { headlessPages } from './headless-pages'
import { headlessToolbelt, ToolbeltJobs } from './jobs'
import { serveSite } from './site-fixture'
import { Toolbelt } from './toolbelt'

const out = { session: 's', grant: 'g', path: [], kind: 'directory', name: 'films' }
const fetchJob = { op: 'fetch', key: 'job-1', session: 's', out, url: 'https://a.example/' }

function makeJobs(folder = makeFolder()) {
  const toolbelt = new Toolbelt({ root: makeFolder(), tools: [] })
  const openWindow = vi.fn<() => Promise<CaptureWindow>>()
  return new ToolbeltJobs(
    toolbelt,
    async () => folder,
    openWindow,
    () => true,
  )
}

it('runs one job a key until it is done or called off', async () => {
  const site = await serveSite({
    '/a.mp4': ({ method }, response) => {
      response.writeHead(200, { 'Content-Type': 'video/mp4' }).write('film')
      if (method === 'HEAD') response.end()
    },
    '/b.png': (_, response) => response.writeHead(200, { 'Content-Type': 'image/png' }).end(),
  })
  const jobs = makeJobs()
  const job = { ...fetchJob, url: `${site.url}/a.mp4` }
  const running = jobs.request(job)
  expect(await jobs.request(job)).toMatchObject({ op: 'error', message: 'This fetch is already running.' })
  await vi.waitFor(() => expect(site.asked).toContain('GET /a.mp4'))
  expect(await jobs.request({ op: 'cancel', key: 'job-1' })).toEqual({ op: 'cancel', cancelled: true })
  expect(await running).toEqual({ op: 'error', refused: false, message: 'The fetch was stopped.' })
  expect(await jobs.request({ op: 'cancel', key: 'job-1' })).toEqual({ op: 'cancel', cancelled: false })
  expect(await jobs.request({ ...job, url: `${site.url}/b.png` })).toMatchObject({
    op: 'fetch',
    file: 'b.png',
  })

  // Else a terminal that was closed would keep all commands behind it waiting.
  const client = new AbortController()
  const { perform } = headlessToolbelt({ root: makeFolder(), tools: [] }, vi.fn(), () => true)
  const left = runForClient({ signal: client.signal, tell() {} }, () =>
    perform({ op: 'fetch', url: job.url }, makeFolder()),
  )
  const countAsked = () => site.asked.filter((asked) => asked === 'GET /a.mp4').length
  await vi.waitFor(() => expect(countAsked()).toBe(2))
  client.abort()
  expect(await left).toMatchObject({ message: 'The fetch was stopped.' })
})

it('answers what it refuses, and requests that it does not know', async () => {
  const jobs = makeJobs()
  expect(await jobs.request({ ...fetchJob, url: 'https://netflix.com/x' })).toMatchObject({
    op: 'error',
    refused: true,
    message: expect.stringContaining('netflix.com protects'),
  })
  expect(await jobs.request({ ...fetchJob, shell: 'rm' })).toMatchObject({ op: 'error', refused: false })
  const file = `${makeFolder({ a: '' })}/a`
  expect(await makeJobs(file).request(fetchJob)).toMatchObject({ message: 'The output is not a folder.' })
})

it('captures a page into the folder that was granted', async () => {
  const site = await serveSite({ '/': '<title>Boats</title><h1>Boats</h1>' })
  const folder = makeFolder()
  const toolbelt = new Toolbelt({ root: makeFolder(), tools: [] })
  const pages = headlessPages()
  const jobs = new ToolbeltJobs(
    toolbelt,
    async (session, { grant }) => (session === 's' && grant === 'g' ? folder : ''),
    (width, height) => openCaptureWindow(pages, width, height, () => true),
  )
  const size = { width: 640, height: 360, maxScreens: 2, scrollSeconds: 0 }
  const answer = await jobs.request({ ...fetchJob, op: 'capture', url: `${site.url}/`, ...size })
  expect(answer).toMatchObject({ op: 'capture', textMap: { title: 'Boats', viewport: { width: 640 } } })
  expect(readdirSync(folder)).toEqual(['screen-01.png', 'text-map.json'])
})

it('makes no scroll video without ffmpeg', async () => {
  const toolbelt = headlessToolbelt({ root: makeFolder(), tools: [] }, vi.fn())
  const film = toolbelt.encodeFrames('frame-%05d.jpg', 30, 'scroll.mp4')
  await expect(film).rejects.toThrow('This build of Quobrix does not carry ffmpeg.')
})
