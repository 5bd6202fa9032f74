/*
 * Hands damaged files of many kinds to the code that reads them, some in a harness page in Chrome
 * and some right here in Node, and counts each as read or refused. Whatever hangs, fails in
 * another way, is refused without its name or takes too much memory becomes a fault. One whole
 * original of each kind is made first and read undamaged; then damaged copies follow, kind after
 * kind. They go one at a time, as they share the page in open, which readDamaged replaces after a
 * failure.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { strToU8, zipSync } from 'fflate'
import { type BrowserContext, chromium } from 'playwright-core'
import { afterAll } from 'vitest'
import { exr } from '@/assets/exr-fixture'
import { triangleGlb, triangleModel } from '@/assets/model-fixture'
import type { Size } from '@/base/geometry'
import { readProject } from '@/headless/files'
import { findChrome } from '@/headless/lib/chrome-binary'
import { chromeLaunchArgs } from '@/headless/lib/chrome-flags'
import { CliError } from '@/headless/lib/cli-error'
import { startHarness } from '@/headless/lib/engine-input'
import { type HarnessPage, openHarnessPage } from '@/headless/lib/page-session'
import { makeSlidingSquare } from '@/media/frames/lottie-fixture'
import { makePsd } from '@/storage/intake/psd-fixture'
import { sfntToWoff } from '@/text/fonts/woff-fixture'
import { woff2ToSfnt } from '@/text/fonts/woff2'
import { documentRaster } from '../../desktop/documents/document-raster'
import { startHiddenPages } from '../../desktop/shell/hidden-pages'
import { FFMPEG } from '../../e2e/terminal'
import { watchMemory } from '../process-memory'
import { faults, runOnce } from '../run-once'
import { KINDS_WITHOUT_PAGE } from './files-without-page'
import { damage, FILES, report, SEED } from './torture'

/**
 * Files of every kind that is read, with flipped bits or cut off. Aim: each is read, or refused with a sentence that
 * names it; none takes long or fills the memory. It needs a build, and Linux to read the memory.
 */
const READING_LIMIT_MS = 60_000
/** As "a.pdf,keys.json"; all without it. */
const KINDS = process.env.TORTURE_KINDS?.split(',')
const MEMORY_LIMIT_MB = 2000
const NOTE_EVERY = 500

const PICTURE = ['-f', 'lavfi', '-i', 'testsrc2=s=64x36:r=10:d=1']
const SOUND = ['-f', 'lavfi', '-i', 'sine=330:d=1']
/**
 * The keys are file names, from whose ending FFmpeg chooses the container; the values are the
 * arguments that go before them.
 */
const MADE_WITH_FFMPEG: Readonly<Record<string, readonly string[]>> = {
  'h264.mp4': [...PICTURE, ...SOUND, '-pix_fmt', 'yuv420p'],
  'h264.mov': [...PICTURE, ...SOUND, '-pix_fmt', 'yuv420p', '-c:a', 'pcm_s16le'],
  'h264.mkv': [...PICTURE, ...SOUND, '-pix_fmt', 'yuv420p', '-c:a', 'flac'],
  'vp8.webm': [...PICTURE, ...SOUND, '-c:v', 'libvpx', '-c:a', 'libvorbis'],
  'vp9.webm': [...PICTURE, ...SOUND, '-c:v', 'libvpx-vp9', '-c:a', 'libopus'],
  ...Object.fromEntries(
    ['mp3', 'wav', 'aac', 'm4a', 'ogg', 'opus', 'flac'].map((type) => [`a.${type}`, SOUND]),
  ),
  ...Object.fromEntries(['jpg', 'png', 'webp'].map((type) => [`a.${type}`, [...PICTURE, '-frames:v', '1']])),
  'a.gif': PICTURE,
  'a.apng': [...PICTURE, '-f', 'apng'],
}

/**
 * Two folders, because makeOriginals takes each file it finds in the first for an original, and
 * the profile's files must not be among them.
 */
const [folder, profile] = [0, 1].map(() => mkdtempSync(join(tmpdir(), 'quobrix-torture-'))) as [
  string,
  string,
]
const outcomes = { read: 0, refused: 0 }
let slowestMs = 0
let mostMegabytes = 0

const chrome = await findChrome()
const browser = await chromium.launch({
  executablePath: chrome.path,
  env: { ...(process.env as Record<string, string>), ...chrome.env },
  args: chromeLaunchArgs({ softwareGpu: true }),
})
const memoryOf = await watchMemory(browser)
const harness = await startHarness({})
const hiddenPages = await startHiddenPages(profile)
const drawDocument = documentRaster(hiddenPages)
/**
 * Has to follow harness and drawDocument, which openPage uses, and to come before makeOriginals,
 * which needs the page to make a project.
 */
let open = await openPage()
const originals = await makeOriginals(open)

runOnce(`${FILES} damaged files with seed ${SEED}`, async () => {
  for (const [kind, original] of originals) {
    const problem = await read(kind, original)
    if (problem !== undefined) faults.push(`refused undamaged: ${problem}`)
  }
  for (let count = 1; count <= FILES; count++) {
    // Goes round the kinds: with 30 originals, count 1 takes index 1, count 30 index 0 and count
    // 31 index 1 again.
    const [kind, original] = originals[count % originals.length]!
    // The number makes the name unique, so a refusal has to name this very file. read takes it off
    // again to find the kind.
    const name = `${count}-${kind}`
    const startedAt = performance.now()
    await readDamaged(name, damage(original))
    slowestMs = Math.max(slowestMs, performance.now() - startedAt)
    if (count % NOTE_EVERY === 0) await note(count)
  }
})

afterAll(async () => {
  await note(FILES)
  await browser.close()
  await hiddenPages.close()
  await harness.closeServers()
  // Comes last, when the hidden pages are closed and no longer use their profile.
  for (const made of [folder, profile]) rmSync(made, { recursive: true, force: true })
})

/** A page that can have documents drawn, as in the desktop window. */
function openPage(): Promise<HarnessPage> {
  // Object.assign adds the method to the shared browser itself; a later call just sets it again.
  return openHarnessPage(Object.assign(browser, { process: () => undefined }), {
    ...harness,
    ignoreConsoleError: () => true,
    async route(given) {
      const context = given as BrowserContext
      // What crosses between the page and Node has to be plain data, so bytes go as base64 both
      // ways.
      await context.exposeFunction('drawDocument', async (base64: string, size: Size) => {
        const picture = await drawDocument({ bytes: Buffer.from(base64, 'base64'), ...size })
        return Buffer.from(picture).toString('base64')
      })
      // This function runs in the page and can't reach the variables around it. It takes
      // drawDocument from the global scope, where the line above has put it.
      await context.addInitScript(() => {
        const { drawDocument } = globalThis as unknown as {
          drawDocument(base64: string, size: Size): Promise<string>
        }
        const rasterizeDocument = async ({ bytes, ...size }: { bytes: Uint8Array } & Size) => {
          // atob gives one character for each byte, with a code from 0 to 255, which is then
          // turned back into bytes.
          const picture = atob(await drawDocument(btoa(String.fromCharCode(...bytes)), size))
          return Uint8Array.from(picture, (byte) => byte.charCodeAt(0))
        }
        Object.assign(globalThis, { quobrixDesktop: { rasterizeDocument } })
      })
    },
  })
}

async function makeOriginals({ page }: HarnessPage): Promise<[string, Uint8Array][]> {
  for (const [name, args] of Object.entries(MADE_WITH_FFMPEG)) {
    // "-strict -2" lets FFmpeg use encoders and combinations that it counts as experimental.
    execFileSync(FFMPEG, ['-v', 'error', ...args, '-strict', '-2', join(folder, name)])
  }
  const project = await page.evaluate(async () => {
    const created = window.quobrix.createProject({ name: 'Harbour', width: 320, height: 180 })
    const ops = [
      { op: 'addText', text: 'Harbour', from: 0, durationInFrames: 30 },
      { op: 'addText', text: 'Pier', from: 30, durationInFrames: 30 },
    ]
    return window.quobrix.applyEdits({ project: created, ops })
  }, undefined)
  const font = readFileSync(new URL('../../studio/text/test-fonts/thai.woff2', import.meta.url))
  // The TTF and the WOFF come from this one font: unpacked here, then packed again below.
  const plainFont = woff2ToSfnt(font, (block) => brotliDecompressSync(block))
  // An .ai file can hold a PDF, so one document serves as both.
  const document = await makeDocument()
  const { doc, bin } = triangleModel()
  // With its buffer written into the address, the glTF needs no second file beside it.
  const data = `data:application/octet-stream;base64,${Buffer.from(bin).toString('base64')}`
  // In the .hdr the header announces 2 rows of 4 pixels, which at 4 bytes each makes the 32 bytes
  // after it.
  const written: Record<string, string | Uint8Array> = {
    'a.svg':
      '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M1 1h7v7z" fill="#c00"/></svg>',
    'a.json': JSON.stringify(makeSlidingSquare()),
    'a.lottie': zipSync({ 'animations/a.json': strToU8(JSON.stringify(makeSlidingSquare())) }),
    'a.glb': triangleGlb(),
    'a.gltf': JSON.stringify({ ...doc, buffers: [{ byteLength: bin.length, uri: data }] }),
    'a.exr': exr({
      frame: [-3, -5, 0, -4], // a panorama, as the next one
      blocks: [
        [0, Array(12).fill(60)],
        [1, Array(12).fill(56)],
      ],
    }),
    'a.psd': makePsd({ layers: [{ name: 'Sky' }, { name: 'Sea' }] }),
    'a.hdr': Buffer.concat([
      Buffer.from('#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 2 +X 4\n'),
      Buffer.alloc(32, 128),
    ]),
    'a.woff2': font,
    'a.ttf': plainFont,
    'a.woff': sfntToWoff(plainFont),
    'a.pdf': document,
    'a.ai': document,
    'project.json': JSON.stringify('project' in project ? project.project : project),
  }
  for (const [name, { original }] of Object.entries(KINDS_WITHOUT_PAGE)) written[name] = original
  for (const [name, content] of Object.entries(written)) writeFileSync(join(folder, name), content)
  // Lists the folder, as it holds both what FFmpeg made and what was written here. Without
  // TORTURE_KINDS the question mark gives undefined, and so each name passes.
  const names = readdirSync(folder).filter((name) => KINDS?.includes(name) ?? true)
  return names.map((name) => [name, readFileSync(join(folder, name))])
}

async function makeDocument(): Promise<Uint8Array> {
  const page = await browser.newPage()
  await page.setContent('<h1>Harbour</h1><p>Pier</p>')
  const document = await page.pdf({ width: 320, height: 180 })
  await page.close()
  return document
}

async function readDamaged(name: string, bytes: Uint8Array): Promise<void> {
  let limit: NodeJS.Timeout | undefined
  const standstill = new Promise<never>((_, fail) => {
    limit = setTimeout(() => fail(new Error('hangs')), READING_LIMIT_MS)
  })
  try {
    // The race only stops the waiting, not the reading itself; what still runs in the page ends
    // when the catch closes it.
    const problem = await Promise.race([read(name, bytes), standstill])
    outcomes[problem === undefined ? 'read' : 'refused']++
    if (problem !== undefined && !problem.includes(name)) faults.push(`${name} isn't named: ${problem}`)
  } catch (error) {
    faults.push(`${name}: ${(error as Error).message.split('\n')[0]}`)
    // After a failure the page may be stuck or gone. Closing may then fail too, which is ignored,
    // and the next file gets a fresh page.
    await open.context.close().catch(() => {})
    open = await openPage()
  } finally {
    // Otherwise the timer would run on for up to a minute after its file is done.
    clearTimeout(limit)
  }
}

/** Answers why the file was refused. */
async function read(name: string, bytes: Uint8Array): Promise<string | undefined> {
  if (name.endsWith('project.json')) return readDamagedProject(name, bytes)
  // "12-a.cube" becomes "a.cube"; an undamaged original has no number and keeps its name.
  const kind = KINDS_WITHOUT_PAGE[name.replace(/^\d+-/, '')]
  if (kind) return readWithoutPage(name, kind.read, bytes)
  const isFont = ['.woff2', '.woff', '.ttf'].includes(extname(name))
  const file = { base64: Buffer.from(bytes).toString('base64'), name, isFont }
  // The function runs in the page and sees only what is handed to it as file.
  return open.page.evaluate(async ({ base64, name: fileName, isFont }) => {
    const { quobrix } = window
    const data = `data:application/octet-stream;base64,${base64}`
    if (isFont) {
      const answer = await quobrix.checkFontFile({ url: data, fileName, fonts: [] })
      return 'message' in answer ? `${fileName}: ${answer.message}` : undefined // as the command tells it
    }
    const url = URL.createObjectURL(new Blob([Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0))]))
    try {
      const answer = await quobrix.probeMedia({ url, fileName })
      return 'message' in answer ? answer.message : undefined
    } finally {
      // Also when the probe throws: blobs that stay would add up over the run and count in the
      // memory that note measures.
      URL.revokeObjectURL(url)
    }
  }, file)
}

/** The reason stands behind the name, as where the person chose the file. */
async function readWithoutPage(
  name: string,
  reader: (bytes: Uint8Array) => unknown,
  bytes: Uint8Array,
): Promise<string | undefined> {
  try {
    // Awaited inside the try, so that a rejected promise becomes a reason just as a thrown error
    // does.
    await reader(bytes)
    return undefined
  } catch (error) {
    return `${name}: ${(error as Error).message}`
  }
}

async function readDamagedProject(name: string, bytes: Uint8Array): Promise<string | undefined> {
  // readProject takes a path, so the bytes have to be on the disk first.
  const file = join(folder, name)
  writeFileSync(file, bytes)
  try {
    const project = readProject(file)
    await open.page.evaluate((input) => window.quobrix.checkProject(input), { project })
    return undefined
  } catch (error) {
    // Only a CliError counts as a refusal. Any other error goes on to readDamaged, which makes it
    // a fault and opens a new page.
    if (error instanceof CliError) return error.message
    throw error
  } finally {
    // For the undamaged project this is the file that makeOriginals wrote, whose bytes are in
    // memory by now.
    rmSync(file)
  }
}

async function note(count: number): Promise<void> {
  // The highest value so far is kept, so once the limit is passed each later note adds a fault
  // again.
  mostMegabytes = Math.max(mostMegabytes, await memoryOf('renderer'))
  if (mostMegabytes > MEMORY_LIMIT_MB) faults.push(`after ${count} files the page holds ${mostMegabytes} MB`)
  const { read: whole, refused } = outcomes
  const costs = `slowest ${Math.round(slowestMs)} ms, page at most ${mostMegabytes} MB`
  report(`${count} files: ${whole} read, ${refused} refused; ${costs}`)
}
