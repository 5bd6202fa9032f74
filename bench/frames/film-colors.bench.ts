/*
 * Checks that colours survive import and render. It writes a picture of eight patches, turns it
 * into one film for each mix of matrix, range, depth and tagging, and has the engine render all of
 * them on one timeline. The decoded pixels are then compared with the patches. The index in
 * `FILMS` ties the steps together: it gives a film its name, its place on the timeline and its
 * place among the decoded frames.
 */
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect } from 'vitest'
import { FFMPEG, openTerminal } from '../../e2e/terminal'
import { faults, runOnce } from '../run-once'

/** Aim: the patches of every film come out within 3 of 255. It needs a build. */
const { folder, engine, makeFile, importAll, close } = openTerminal()
const PROJECT = ['--project', 'project.json', '--in-place', '--workspace', 'library']

afterAll(close)

const PATCHES = [
  [255, 0, 0],
  [0, 255, 0],
  [0, 0, 255],
  [255, 255, 0],
  [40, 90, 200],
  [128, 128, 128],
  [255, 255, 255],
  [0, 0, 0],
] as const
/**
 * Also the size of the render. Each of the eight patches is 256 / 8 = 32 pixels wide.
 */
const [WIDTH, HEIGHT] = [256, 144]

interface FilmColors {
  matrix: 'bt601' | 'bt709' | 'bt2020'
  range: 'tv' | 'pc'
  depth: 8 | 10
  isTagged: boolean
}

const MATRIX_TAGS = { bt601: 'smpte170m', bt709: 'bt709', bt2020: 'bt2020nc' } as const
/**
 * 16 films: for each depth six with tags, and two without, both in `tv` range.
 */
const FILMS: FilmColors[] = [8, 10].flatMap((depth) => [
  ...(['bt601', 'bt709', 'bt2020'] as const).flatMap((matrix) =>
    (['tv', 'pc'] as const).map((range) => ({ matrix, range, depth: depth as 8 | 10, isTagged: true })),
  ),
  ...(['bt601', 'bt709'] as const).map(
    (matrix) => ({ matrix, range: 'tv', depth: depth as 8 | 10, isTagged: false }) as const,
  ),
])

runOnce('films keep their colours, however these were written', async () => {
  // A binary PPM of 8 × 1 pixels: this header, then three bytes for each patch.
  const head = Buffer.from(`P6 ${PATCHES.length} 1 255\n`)
  writeFileSync(join(folder, 'patches.ppm'), Buffer.concat([head, Buffer.from(PATCHES.flat())]))
  const names: string[] = []
  for (const [index, film] of FILMS.entries()) {
    const { matrix, range, depth, isTagged } = film
    // What has no tag is known by its lines.
    const size = matrix === 'bt709' ? '1280:720' : `${WIDTH}:${HEIGHT}`
    const tags = ['-colorspace', MATRIX_TAGS[matrix], '-color_range', range]
    const name = `film-${index}.${depth === 8 ? 'mp4' : 'webm'}`
    // `neighbor` keeps the edges of the patches hard, so the middle of each holds its unmixed
    // colour. The filter converts the pixels themselves; the tags only say how to read them.
    makeFile(name, [
      ...['-loop', '1', '-t', '1', '-r', '10', '-i', join(folder, 'patches.ppm')],
      ...['-vf', `scale=${size}:flags=neighbor:out_color_matrix=${matrix}:out_range=${range}`],
      ...(depth === 8
        ? ['-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-crf', '4']
        : ['-pix_fmt', 'yuv420p10le', '-c:v', 'libvpx-vp9', '-crf', '4', '-b:v', '0']),
      ...(isTagged ? [...tags, '-color_primaries', 'bt709', '-color_trc', 'bt709'] : []),
    ])
    names.push(name)
  }
  // Two frames for each film: the one at index 3 takes frames 6 and 7. This counts on `importAll`
  // to answer in the order of the names.
  const ops = (await importAll(names)).map((mediaId, index) => ({
    op: 'addClip',
    mediaId,
    from: index * 2,
    durationInFrames: 2,
  }))
  await engine('project', 'create', '--fps', '10', '--out', 'project.json')
  expect(await engine('edit', JSON.stringify(ops), ...PROJECT)).toMatchObject({ exit: 0 })

  const size = ['--resolution', `${WIDTH}x${HEIGHT}`, '--quality', 'ultra']
  const rendered = await engine(
    'render',
    'project.json',
    '--out',
    'all.mp4',
    ...size,
    '--workspace',
    'library',
  )
  expect(rendered).toMatchObject({ exit: 0, output: { leftOut: [], warnings: [] } })
  // Keeps only the odd frames, the second of each film, so frame 7 of the render becomes decoded
  // frame 3. The 16 frames take 1,769,472 bytes, more than the default buffer of `execFileSync`
  // holds.
  const pixels = execFileSync(
    FFMPEG,
    [
      ...['-v', 'error', '-i', join(folder, 'all.mp4'), '-vsync', '0'],
      // Left to itself, ffmpeg rounds down, by up to 2 of 255.
      ...['-vf', 'select=eq(mod(n\\,2)\\,1),scale=flags=accurate_rnd+full_chroma_int'],
      ...['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
    ],
    { maxBuffer: 2 ** 28 },
  )
  for (const [index, film] of FILMS.entries()) {
    const colors = PATCHES.map((_, at) => {
      // The middle row of the film's frame, at the centre of the patch, times three bytes. For the
      // first film and patch: (72 × 256 + 16) × 3 = 55,344.
      const pixel = ((index + 0.5) * HEIGHT * WIDTH + ((at + 0.5) * WIDTH) / PATCHES.length) * 3
      return [...pixels.subarray(pixel, pixel + 3)]
    })
    const isNear = colors.every((color, at) =>
      color.every((value, channel) => Math.abs(value - PATCHES[at]![channel]!) <= 3),
    )
    // Noted rather than thrown, so that one run tells of every film that is off.
    if (!isNear) faults.push(`${JSON.stringify(film)} became ${JSON.stringify(colors)}`)
  }
})
