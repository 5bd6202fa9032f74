/*
 * Turns a text item into glyph outlines, each with the matrix that puts it where the layout has
 * it. The fonts are awaited, the text is laid out, and its lines are cut into placed stretches,
 * each of which takes its glyphs from the first face of its run that covers it. Stretches without
 * such a face are reported as missing. Underlines and the like come back separately as bars.
 */
import { multiply } from '@/animation/values/box-matrix'
import type { Matrix2D, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import type { TextItem } from '@/document/records'
import { waitForTextFaces } from '../fonts/loading'
import { type OutlineFace, outlineFacesFor } from '../fonts/outline-faces'
import { lineClusters } from '../layout/clusters'
import { placeColumnGlyphs } from '../layout/column-glyphs'
import { isBlank } from '../layout/letters'
import { layoutText, sharedTextMeasurer } from '../layout/text-layout'
import type {
  GlyphOutline,
  OutlinedText,
  TextLayoutResult,
  TextLine,
  TextMeasurer,
  TextRun,
} from '../records'
import { runDecorations } from './static-text'

/** A stretch of a run at its place: from there its letters go to the right, on the baseline. */
interface PlacedText {
  text: string
  run: TextRun
  matrix: Matrix2D
  width: number
}

type FacesByRun = ReadonlyMap<TextRun, readonly OutlineFace[]>

const KEPT_TEXTS = 32

const outlinedTexts = new LruCache<string, OutlinedText>({ maxEntries: KEPT_TEXTS })

/** Letters past the limit are left out. The same answer for the same text, wherever it moves. */
export async function outlineTextGlyphs(
  item: TextItem,
  size: Size,
  letterLimit: number,
): Promise<OutlinedText> {
  // Taken out of the key because they change no outline; otherwise each step of a movement would
  // fill another entry. Any other field that differs makes a new one.
  const { transform: _, textMotion: _motion, textAnimators: _animators, ...text } = item
  const key = JSON.stringify([text, size, letterLimit])
  const known = outlinedTexts.get(key)
  if (known) return known
  const outlined = await outlineText(item, size, letterLimit)
  // A missing font may still arrive.
  if (outlined.missing.length === 0) outlinedTexts.set(key, outlined)
  return outlined
}

async function outlineText(item: TextItem, size: Size, letterLimit: number): Promise<OutlinedText> {
  const { layout, faces, unreadFamilies, measurer } = await prepareExtrusionTextFonts(item, size)
  const glyphs: GlyphOutline[] = []
  // A set, so that a letter the fonts lack is named once however often it occurs.
  const missing = new Set<string>()
  for (const [index, line] of layout.lines.entries()) {
    for (const placed of placedTexts(line, measurer)) {
      if (isBlank(placed.text)) continue
      // Counts glyphs and is tested before each stretch, so a run outlined as a whole goes in
      // entirely or not at all. What is left out here is not reported as missing.
      if (glyphs.length >= letterLimit) break
      const face = faces.get(placed.run)?.find(({ covers }) => covers(placed.text))
      if (face) glyphs.push(...outlineStretch(placed, face, index))
      else missing.add(placed.text)
    }
  }
  const bars = layout.lines.flatMap(decorationBars)
  return { glyphs, bars, layout, missing: [...missing], unreadFamilies }
}

/** The text laid out in its box, with the font files of its runs. */
async function prepareExtrusionTextFonts(
  item: TextItem,
  { width, height }: Size,
): Promise<{
  layout: TextLayoutResult
  faces: FacesByRun
  unreadFamilies: readonly string[]
  measurer: TextMeasurer
}> {
  // Has to come before the layout: widths measured with a fallback font would put the outlines in
  // the wrong places.
  await waitForTextFaces(item)
  const measurer = sharedTextMeasurer()
  if (!measurer) throw new Error('Text cannot be measured here.')
  const layout = layoutText(item, width, height, measurer)
  // Faces are looked up by run object, so the runs that clusters on a path refer to are collected
  // as well.
  const runs = layout.lines.flatMap((line) => [
    ...line.runs,
    ...(line.onPath?.clusters ?? []).map(({ run }) => run),
  ])
  const unread = new Set<string>()
  const faces = await Promise.all(
    [...new Set(runs)].map(async (run) => {
      // Caught for each run, so one unreadable family does not cost the others their outlines. Its
      // run gets no faces and its letters end up as missing.
      const found = await outlineFacesFor(run).catch(() => {
        unread.add(run.font.family)
        return []
      })
      return [run, found] as const
    }),
  )
  return { layout, faces: new Map(faces), unreadFamilies: [...unread], measurer }
}

function placedTexts(line: TextLine, measurer: TextMeasurer): PlacedText[] {
  if (line.onPath) {
    return line.onPath.clusters.map(({ text, run, width, point, angle }) => {
      const turned = turnedAt(point.x, point.y, angle)
      // The point is the middle of the letter. A width of 20 moves the start back by 10, and since
      // the shift is applied before the turn, it goes along the slanted baseline.
      return { text, run, width, matrix: multiply(turned, movedBy(-width / 2, 0)) }
    })
  }
  const { columnX } = line
  if (columnX === undefined) {
    return stretches(line, measurer).map(({ x, ...stretch }) => ({
      ...stretch,
      matrix: movedBy(line.startX + x, line.baselineY),
    }))
  }
  // In a column, upright letters keep the places of the column layout, while the other runs are
  // turned a quarter and read downwards.
  const upright = placeColumnGlyphs(line, measurer).filter((glyph) => glyph.upright)
  return [
    ...upright.map(({ cluster: { text, run, width }, x, y, scaleX = 1 }) => {
      return { text, run, width, matrix: { ...movedBy(x, y), a: scaleX } }
    }),
    ...stretches(line, measurer)
      .filter(({ run }) => !run.vertical?.upright)
      .map(({ x, ...stretch }) => {
        // Across and along swap in a column: startX and x run down the page, and baselineX shifts
        // sideways.
        const across = columnX + (stretch.run.vertical?.baselineX ?? 0)
        return { ...stretch, matrix: turnedAt(across, line.startX + x, Math.PI / 2) }
      }),
  ]
}

/** Letter by letter, but whole runs where neighbours shape each other. */
function stretches(line: TextLine, measurer: TextMeasurer): (Omit<PlacedText, 'matrix'> & { x: number })[] {
  const clusters = lineClusters(line, measurer)
  // One joined cluster is enough to take its whole run, and the set takes that run once.
  const joined = new Set(clusters.flatMap((cluster) => (cluster.joined ? cluster.run : [])))
  return [
    ...clusters.filter((cluster) => !cluster.joined),
    ...[...joined].map((run) => ({ text: run.text, run, width: run.width, x: run.offsetX })),
  ]
}

/**
 * Sets the glyphs of a stretch side by side and fits them to the width from the layout. At 1000
 * units per em and a font size of 50, advances of 600 and 400 become 30 and 20. If the layout
 * gives 48 without letter spacing, the stretch is 48 / 50 = 0.96 and the second glyph starts at
 * 28.8.
 */
function outlineStretch({ text, run, matrix, width }: PlacedText, face: OutlineFace, line: number) {
  const scale = run.fontSize / face.unitsPerEm
  const glyphs = face.glyphsOf(text)
  const advances = glyphs.map(({ advance }) => advance * scale)
  const total = advances.reduce((sum, advance) => sum + advance, 0)
  // The layout knows of kerning, and of weights that are wider.
  const stretch = glyphs.length > 1 && total > 0 ? (width - run.letterSpacing) / total : 1
  let pen = 0
  return glyphs.flatMap(({ id, commands }, at): GlyphOutline[] => {
    const left = pen
    pen += advances[at]! * stretch
    // Tested after the pen has moved, so that a glyph without a contour still leaves its gap.
    if (commands.length === 0) return []
    // The shift is in the stretch's own direction, so in a turned run it follows the baseline.
    const placed = multiply(matrix, movedBy(left, 0))
    return [
      {
        glyph: { commands },
        faceKey: face.key,
        glyphId: id,
        scale,
        matrix: placed,
        color: run.color,
        line,
        middle: placed.e + (pen - left) / 2,
      },
    ]
  })
}

/**
 * Each bar is a closed rectangle: x 10, y 20, width 30 and height 2 give M10 20H40V22H10Z. Text on
 * a path gets none.
 */
function decorationBars(line: TextLine): { path: string; color: string }[] {
  if (line.onPath) return []
  return line.runs.flatMap((run) =>
    runDecorations(line, run).map(({ x, y, width, height }) => ({
      path: `M${x} ${y}H${x + width}V${y + height}H${x}Z`,
      color: run.color,
    })),
  )
}

function movedBy(e: number, f: number): Matrix2D {
  return { a: 1, b: 0, c: 0, d: 1, e, f }
}

/**
 * The y axis of a canvas points down, so a positive angle turns clockwise and a quarter turn makes
 * the baseline run downwards.
 */
function turnedAt(e: number, f: number, angle: number): Matrix2D {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return { a: cos, b: sin, c: -sin, d: cos, e, f }
}
