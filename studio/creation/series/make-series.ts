/*
 * Makes a series out of the open video, or gives a series the style of that video. Both ways first
 * capture the style in memory, then write it to a new folder, and only then store the record that
 * names this folder. If a write fails, what was begun is cleared away and the first error is
 * passed on. Refusals are thrown as a SeriesError that carries a reason, except in
 * checkNewSeriesName, which returns the reason so that a name can be tried beforehand.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import { allCompositions, getTimelineForComposition } from '@/document/compositions/compositions'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { GraphicItem, Project } from '@/document/records'
import { seriesStills, summarizeStyle } from '@/executor/perception/series-style'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { readGraphicSceneRevision } from '@/storage/workspace/scene-revisions'
import { listSeries, removeStyleFolder, type StyleFile, writeStyleFolder } from './series-files'
import {
  addEpisode,
  LONGEST_SERIES_RULE,
  MAX_SERIES_RULES,
  ruleLines,
  rulesOfText,
  SeriesError,
  type SeriesRecord,
  type SeriesSound,
  seriesNameEquals,
  seriesOfProject,
} from './series-record'
import { SeriesStore, updateSeriesRecord } from './series-store'

/**
 * The first four fields go into the record of the series; the files go into its style folder.
 */
interface CapturedStyle extends Pick<SeriesRecord, 'canvas' | 'look' | 'sound' | 'flow'> {
  files: StyleFile[]
}

interface CaptureOptions {
  signal: AbortSignal
}

interface MadeSeries {
  record: SeriesRecord
  captured: CapturedStyle
}

/**
 * Bounds how many different graphics are read for one style.
 */
const MAX_GRAPHICS = 12

const log = createLogger('MakeSeries')

/** Why the open video can't become a series of that name; nothing when it can. */
export async function checkNewSeriesName(name: string): Promise<Reason | undefined> {
  if (getTimelineForComposition(null).items.length === 0) {
    return newReason('errors.seriesEmpty')
  }
  const all = await listSeries()
  // The video is checked before the name, so a video that is already an episode is reported as
  // such even when the name is taken too.
  const own = seriesOfProject(openProject().id, all)
  if (own) return newReason('errors.seriesKnown', { name: own.name })
  if (all.some((series) => seriesNameEquals(series.name, name))) {
    return newReason('errors.seriesNameTaken', { name: name.trim() })
  }
  return undefined
}

/** The open video becomes the first episode. What the request names wins over what the video has. */
export async function makeSeriesFromVideo(
  request: { name: string; sound?: SeriesSound; rules?: string },
  options: CaptureOptions,
): Promise<MadeSeries> {
  const project = openProject()
  // Name and rules are checked before the capture, so a refused request costs no pictures and
  // writes nothing. The name is reported first if both are wrong.
  const refusal = (await checkNewSeriesName(request.name)) ?? rulesRefusal(request.rules)
  if (refusal) throw new SeriesError(refusal)
  const captured = await captureSeriesStyle(options)
  const { canvas, look, flow } = captured
  // One moment serves the dates of the record, its rules, its first episode and the name of the
  // folder, so they all agree.
  const now = Date.now()
  const empty: SeriesRecord = {
    version: 1,
    id: newId(),
    name: request.name.trim(),
    createdAt: now,
    updatedAt: now,
    canvas,
    look,
    flow,
    sound: { ...captured.sound, ...request.sound },
    style: { folder: styleFolderName(now), projectId: project.id, at: now },
    rules: rulesOfText(request.rules ?? '', [], now),
    episodes: [],
  }
  const record = addEpisode(empty, { projectId: project.id, title: project.name }, now)
  const { load, add, delete: discard } = SeriesStore.getState()
  // Read afterwards, the list would stumble over the folder that has no record yet.
  await load()
  // The folder comes first, so a stored record has its style in place. On failure the series is
  // discarded, and an error from that is swallowed because the first one tells the cause.
  try {
    await writeStyleFolder(record.id, record.style.folder, captured.files)
    await add(record)
  } catch (error) {
    await discard(record.id).catch(() => {})
    throw error
  }
  return { record, captured }
}

/** From the open video. What was chosen for the series wins over what the video has. */
export async function updateSeriesStyle(seriesId: string, options: CaptureOptions): Promise<MadeSeries> {
  const project = openProject()
  const captured = await captureSeriesStyle(options)
  const { canvas, look, flow, sound, files } = captured
  const now = Date.now()
  const folder = styleFolderName(now)
  // Starts out equal to the new folder, so nothing counts as old until the update has read the
  // record. The real name is taken inside the update, from the record as it is at that time.
  let oldFolder = folder
  let record: SeriesRecord
  try {
    await writeStyleFolder(seriesId, folder, files)
    record = await updateSeriesRecord(seriesId, (before) => {
      oldFolder = before.style.folder
      const style = { folder, projectId: project.id, at: now }
      // Canvas, look and flow are replaced. In the sound, fields of the record are spread last and
      // win: a chosen voice stays, while a field that it lacks is filled from the video.
      return { ...before, updatedAt: now, canvas, style, look, flow, sound: { ...sound, ...before.sound } }
    })
  } catch (error) {
    // Only the new folder is removed here. The old one hasn't been touched yet, so the style that
    // the series had keeps its files.
    await removeStyleFolder(seriesId, folder).catch(() => {})
    throw error
  }
  if (oldFolder !== folder) {
    // The record already names the new folder, so a failed removal is logged and the update still
    // counts as done.
    await removeStyleFolder(seriesId, oldFolder).catch((error: unknown) => {
      log.warn('An old series style could not be removed', seriesId, error)
    })
  }
  return { record, captured }
}

/** What the open video looks, sounds and flows like. */
export function readSeriesStyle(): Omit<CapturedStyle, 'files'> {
  const { width, height, fps } = openProject().metadata
  // Passing null asks for the main timeline, not for that of a composition.
  const { items, tracks } = getTimelineForComposition(null)
  const compositionById = new Map(allCompositions().map((composition) => [composition.id, composition]))
  const { mediaById } = MediaLibraryStore.getState()
  const style = summarizeStyle({ items, tracks, fps, compositionById, mediaById })
  return { canvas: { width, height, fps }, ...style }
}

/** With pictures and graphics to follow. Nothing is written. */
async function captureSeriesStyle({ signal }: CaptureOptions): Promise<CapturedStyle> {
  const { id } = openProject()
  const style = readSeriesStyle()
  // Graphics are gathered from the main timeline and from every composition, so those that lie
  // inside a composition are found as well.
  const shown = [getTimelineForComposition(null), ...allCompositions()].flatMap(({ items }) => items)
  const graphics = await graphicFiles(shown.filter((item) => item.type === 'graphic'))
  // Reading the graphics takes no signal, so a cancellation during it is noticed here, before the
  // pictures are begun. The second check keeps a cancelled capture from returning files to write.
  signal.throwIfAborted()
  const pictures = await seriesStills(id, signal)
  signal.throwIfAborted()
  const stills = pictures.map((data, index) => ({ path: `stills/${index + 1}.jpg`, data }))
  const readme = textFile('README.md', styleReadme(graphics.folders, stills.length))
  return { ...style, files: [readme, ...stills, ...graphics.files] }
}

/** The code of the graphics, each once; one that can't be read is left out. */
async function graphicFiles(
  items: readonly GraphicItem[],
): Promise<{ folders: { path: string; name: string }[]; files: StyleFile[] }> {
  // Keyed by revision, a graphic that is placed several times is read once.
  const scenes = new Map(items.map(({ scene }) => [scene.revision, scene]))
  const folders: { path: string; name: string }[] = []
  const files: StyleFile[] = []
  // The limit counts the graphics that are tried, so one that can't be read still uses up a place.
  for (const scene of [...scenes.values()].slice(0, MAX_GRAPHICS)) {
    try {
      const { source } = await readGraphicSceneRevision(scene.projectId, scene)
      // The number comes from the folders kept so far, not from the position in the list. If the
      // second of three graphics fails, the third becomes graphics/2 and no gap is left.
      const path = `graphics/${folders.length + 1}`
      folders.push({ path, name: scene.name })
      files.push(...sceneFiles(path, source))
    } catch (error) {
      log.warn('A graphic has no part in the series style', scene.name, error)
    }
  }
  return { folders, files }
}

function sceneFiles(folder: string, { html, css, javascript, modules = {} }: GraphicScene): StyleFile[] {
  return [
    textFile(`${folder}/scene.html`, html),
    textFile(`${folder}/scene.css`, css),
    textFile(`${folder}/scene.js`, javascript),
    ...Object.entries(modules).map(([name, text]) => textFile(`${folder}/modules/${name}`, text)),
  ]
}

/**
 * With neither stills nor graphics, a sentence says so in place of the list. The empty last entry
 * makes the text end in a line break.
 */
function styleReadme(graphics: readonly { path: string; name: string }[], stillCount: number): string {
  return [
    '# The style of the series',
    '',
    'Read these files for the look and motion. Never place them in an episode: make its own in the same style.',
    '',
    ...(stillCount > 0 ? [`- \`stills/\`: ${stillCount} pictures of the video, in order`] : []),
    ...graphics.map(({ path, name }) => `- \`${path}/\`: ${name}`),
    ...(stillCount + graphics.length === 0 ? ['The video had nothing to show.'] : []),
    '',
  ].join('\n')
}

function textFile(path: string, text: string): StyleFile {
  return { path, data: new Blob([text], { type: 'text/plain' }) }
}

/**
 * Every entry that needs the open video goes through here, so without one they fail with the same
 * reason.
 */
function openProject(): Project {
  const { currentProject } = CurrentProjectStore.getState()
  if (!currentProject) throw new SeriesError(newReason('errors.seriesOpenFirst'))
  return currentProject
}

/**
 * Tells why the rules can't be taken: too many lines, or one that is too long. Without a text
 * there is nothing to refuse.
 */
function rulesRefusal(text = ''): Reason | undefined {
  const lines = ruleLines(text)
  if (lines.length > MAX_SERIES_RULES) return newReason('errors.seriesRules', { count: MAX_SERIES_RULES })
  if (lines.some(({ length }) => length > LONGEST_SERIES_RULE)) {
    return newReason('errors.seriesRuleLong', { count: LONGEST_SERIES_RULE })
  }
  return undefined
}

/** From the time, so that every reading gets a folder of its own. */
function styleFolderName(at: number): string {
  // Colons and dots become hyphens, so the time can serve as a folder name: 10:20:30.456Z turns
  // into 10-20-30-456Z. Names differ as long as two readings are at least a millisecond apart.
  return `style-${new Date(at).toISOString().replace(/[:.]/g, '-')}`
}
