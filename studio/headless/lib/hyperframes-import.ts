/*
 * Turns a HyperFrames project folder into a stored scene, imported media and the records of a
 * timeline. importHyperframes compiles the page, edits the parsed result in place, packs the files
 * it names, writes the scene revision and then hands over the sounds one after another. Its steps
 * depend on their order, since later ones read what earlier ones change or remove.
 * importedTimeline takes the answer and builds tracks, items and keyframes from it without
 * touching the disk. Times arrive in seconds and gains as linear factors; they leave as frames and
 * decibels.
 */
import { existsSync, readFileSync, realpathSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { basename, join, posix, resolve } from 'node:path'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { checkCodeLayer, declaredFontFamilies } from '@quobrix/agent-core/scenes/code-layer-checks'
import { gainToDecibels } from '@/audio/gains'
import { newId } from '@/base/ids'
import { lengthInFrames, secondsToFrames } from '@/base/seconds-to-frames'
import type { ItemKeyframes, TimelineItem, Track, TrackKind } from '@/document/records'
import {
  type ProjectFileAccess,
  type SceneAsset,
  writeSceneRevision,
} from '@/storage/workspace/scene-revisions'
import { CliError } from './cli-error'
import { elementWithId, type HtmlPage, htmlOf, pageTitle, parseHtml } from './html-page'
import { isMissingPath } from './http-security'
import { type CompiledSound, compileHyperframesPage, type HyperframesPackage } from './hyperframes'
import {
  decodePath,
  type FileReference,
  fileInside,
  importedModules,
  readResources,
  referencedFiles,
  renameReferences,
} from './hyperframes-files'
import { HYPERFRAMES_BRIDGE, localiseRemoteScripts, moveLargeScripts, stripAudio } from './hyperframes-page'
import { atomicWriteFile, workspaceFile } from './lifecycle-store'

/** Answers the new medium and its length in seconds. */
type ImportAudio = (file: string) => Promise<{ mediaId: string; duration: number }>

/**
 * Carries what importedTimeline needs, together with the project id under which the scene was
 * stored and the findings about the source pages.
 */
export interface ImportedPage {
  projectId: string
  name: string
  width: number
  height: number
  fps: number
  durationFrames: number
  scene: GraphicSceneReference
  sounds: ImportedSound[]
  /** One finding a line. */
  checks: string[]
}

/**
 * A sound already placed. All its frame numbers, those within the source too, count at the
 * composition's rate and not at one of the medium.
 */
interface ImportedSound {
  id: string
  mediaId: string
  label: string
  from: number
  durationInFrames: number
  sourceStart: number
  sourceEnd: number
  speed: number
  /** dB. */
  volume: number
  automation: GainPoint[]
}

/** A linear gain at a time in seconds. */
interface GainPoint {
  t: number
  v: number
}

interface ImportOptions {
  workspace: string
  fps?: number
  /** For what the compiler makes on the way; the caller removes it. */
  workDir: string
  importAudio: ImportAudio
  framework: HyperframesPackage
}

/**
 * Matches quoted values only. The g flag is needed by matchAll, which works on a copy, so no
 * position carries over from page to page.
 */
const COMPOSITION_SOURCE = /\bdata-composition-src\s*=\s*(?:"([^"]*)"|'([^']*)')/gi
const MAX_NAME_LENGTH = 120
const TRACK_HEIGHT = 60
const [MIN_VOLUME_DB, MAX_VOLUME_DB] = [-60, 12]

/** Stores the project's page as a code-layer scene of a new project, and its sounds as media. */
export async function importHyperframes(
  projectFolder: string,
  { workspace, fps = 30, workDir, importAudio, framework }: ImportOptions,
): Promise<ImportedPage> {
  // The path as given is kept beside the real one: a project without a title takes its name from
  // this path, not from the target of a link.
  const given = resolve(projectFolder)
  assertHyperframesProject(given)
  // fileInside answers real paths, and importedModules takes them relative to this folder. With a
  // link left in it, those relative paths would lead outside and the imported scripts would be
  // missed. Resolving comes after the check, so a missing folder gets the clear refusal.
  const folder = realpathSync(given)
  const {
    page: text,
    compiled,
    downloads,
  } = await compileHyperframesPage(folder, { fps, workDir, framework })
  const { width, height, staticDuration, audios } = compiled
  // Written as a negation so that NaN and a missing value are refused along with zero and negative
  // lengths.
  if (!(staticDuration > 0)) {
    throw new CliError('invalid_input', 'The composition has no duration (data-duration on its root).')
  }

  const page = parseHtml(text)
  // Read before stripAudio removes the elements that carry the attribute. The list runs parallel
  // to audios, with undefined where there is no element or no attribute.
  const automations = audios.map(({ id }) => elementWithId(page, id)?.attributes.get('data-automation'))
  const name = compositionName(page, given)
  stripAudio(page, audios)
  await localiseRemoteScripts(page)
  // References are looked up in the compiled text, before the edits to the parsed page. The
  // project folder comes first, so its file wins over a download of the same name.
  const { html, files } = await packPage(page, referencedFiles(text, [folder, downloads]), folder)

  const projectId = newId()
  const durationFrames = lengthInFrames(staticDuration, fps)
  // The page's own styles and scripts stay in its html, so css is empty and javascript holds only
  // the bridge. The files go to writeSceneRevision separately, which is why assets is empty here.
  const source: GraphicScene = {
    version: 1,
    kind: 'html',
    name,
    width,
    height,
    fps,
    durationFrames,
    html,
    css: '',
    javascript: HYPERFRAMES_BRIDGE,
    controls: [],
    background: 'transparent',
    assets: [],
    fonts: [],
  }
  const scene = await writeSceneRevision(diskAccess(workspace), projectId, source, files)

  const sounds: ImportedSound[] = []
  // The index counts skipped entries as well, which keeps each sound with its own automation.
  for (const [index, audio] of audios.entries()) {
    // Entries of another type, and files that are missing or outside the project, are skipped
    // without an error. A source that is not valid URL encoding, such as 100%.mp3, is tried as it
    // stands.
    const file = audio.type === 'audio' && fileInside(folder, decodePath(audio.src) ?? audio.src)
    if (!file) continue
    const { mediaId, duration } = await importAudio(file)
    const automation = audioAutomation(automations[index])
    sounds.push({ id: newId(), mediaId, ...placeSound(audio, fps, staticDuration, duration), automation })
  }
  const checks = hyperframesChecks(folder, text)
  return { projectId, name, width, height, fps, durationFrames, scene, sounds, checks }
}

export function assertHyperframesProject(folder: string): void {
  if (existsSync(join(folder, 'index.html'))) return
  throw new CliError('invalid_input', `No HyperFrames project at ${resolve(folder)} (it has no index.html).`)
}

/** The composition on a track of its own above one track for each sound. */
export function importedTimeline({ name, width, height, fps, durationFrames, scene, sounds }: ImportedPage): {
  tracks: Track[]
  items: TimelineItem[]
  keyframes: ItemKeyframes[]
  metadata: { width: number; height: number; fps: number }
} {
  // Takes order 0; each sound then takes the number of tracks so far, so the first one gets 1.
  const picture = importedTrack('Composition', 'video', 0)
  const tracks = [picture]
  const items: TimelineItem[] = [
    {
      id: newId(),
      type: 'graphic',
      trackId: picture.id,
      from: 0,
      durationInFrames: durationFrames,
      label: name,
      scene,
      values: {},
      sourceWidth: width,
      sourceHeight: height,
    },
  ]
  const keyframes: ItemKeyframes[] = []
  // speed and automation are taken out because they don't go into the item as they are: speed is
  // written only when it differs from 1, and automation becomes keyframes that point to the item
  // by the same id.
  for (const { id, speed, automation, ...sound } of sounds) {
    const track = importedTrack(sound.label, 'audio', tracks.length)
    tracks.push(track)
    items.push({
      id,
      type: 'audio',
      trackId: track.id,
      src: '',
      sourceFps: fps,
      ...sound,
      ...(speed !== 1 && { speed }),
    })
    if (automation.length === 0) continue
    // Ids need the index only to differ within one sound, whose own id leads them. Times are
    // converted as they stand, without adding the clip's start.
    const keys = automation.map(({ t, v }, index) => ({
      id: `${id}-volume-${index}`,
      frame: secondsToFrames(t, fps),
      value: decibels(v),
      easing: 'linear' as const,
    }))
    keyframes.push({ itemId: id, properties: [{ property: 'volume', keyframes: keys }] })
  }
  return { tracks, items, keyframes, metadata: { width, height, fps } }
}

/** What would make the project's pages render wrongly, each finding led by its page. */
function hyperframesChecks(folder: string, compiledPage: string): string[] {
  // Fonts are collected once from the compiled page and count as declared for every source page
  // checked below.
  const fontFamilies = declaredFontFamilies(compiledPage)
  return usedPages(folder).flatMap(({ path, html }) => {
    // A name counts as found from the project's root or from the page's own folder: for
    // scenes/intro.html, a.png is tried as a.png and as scenes/a.png.
    const resolves = (name: string) =>
      [name, posix.join(posix.dirname(path), name)].some((place) => fileInside(folder, place) !== undefined)
    return checkCodeLayer({ html }, { resolves, hyperframes: true, fontFamilies }).map(
      ({ severity, code, message }) =>
        `${path}: ${severity === 'fail' ? 'fix' : 'consider'} ${code}: ${message}`,
    )
  })
}

/** The project's page and the compositions that it and they include, each once. */
function usedPages(folder: string): { path: string; html: string }[] {
  const paths = new Set(['index.html'])
  const pages: { path: string; html: string }[] = []
  // A Set's loop also visits entries added while it runs, so this one set is both the queue and
  // the memory of what was seen. Pages that include each other add nothing new, and the loop ends.
  for (const path of paths) {
    const file = fileInside(folder, path)
    if (!file) continue
    const html = readFileSync(file, 'utf8')
    pages.push({ path, html })
    for (const [, doubleQuoted, singleQuoted = ''] of html.matchAll(COMPOSITION_SOURCE)) {
      // Paths count from the project's root, also inside an included page. Normalising makes
      // ./scenes/intro.html?x and scenes/intro.html one entry. An empty value becomes ".", which
      // is a folder and is skipped above.
      paths.add(posix.normalize((doubleQuoted ?? singleQuoted).replace(/[?#].*$/s, '')))
    }
  }
  return pages
}

/** The page's text and the files that the scene carries for it. */
async function packPage(
  page: HtmlPage,
  named: readonly FileReference[],
  folder: string,
): Promise<{ html: string; files: SceneAsset[] }> {
  // Shared by the resources and the scripts moved out of the page, so that no two files of the
  // scene get the same name.
  const taken = new Set<string>()
  const modules = await importedModules(folder, named)
  const { resources, names } = await readResources([...named, ...modules], taken)
  // Renaming works on text, so the page is written out and parsed again. It comes before the large
  // scripts move out, while their references still stand in the page.
  const { html, moved } = moveLargeScripts(parseHtml(renameReferences(htmlOf(page), names)), taken)
  return { html, files: [...resources, ...moved] }
}

function diskAccess(workspace: string): ProjectFileAccess {
  return {
    // A missing file reads as null; any other failure is passed on.
    read: (path) =>
      readFile(workspaceFile(workspace, path)).catch((error: unknown) => {
        if (isMissingPath(error)) return null
        throw error
      }),
    write: (path, bytes) => atomicWriteFile(workspaceFile(workspace, path), bytes),
  }
}

function importedTrack(name: string, kind: TrackKind, order: number): Track {
  return {
    id: newId(),
    name,
    kind,
    order,
    height: TRACK_HEIGHT,
    volume: 0,
    items: [],
    locked: false,
    syncLock: false,
    visible: true,
    muted: false,
    solo: false,
  }
}

function compositionName(page: HtmlPage, folder: string): string {
  // Falls back from the title to the folder's name, and below to a fixed name. The cut at 120
  // characters can leave a space at the end, hence the last trim.
  const name = (pageTitle(page).trim() || basename(folder)).trim().slice(0, MAX_NAME_LENGTH)
  return name.trim() || 'HyperFrames composition'
}

function placeSound(
  { id, start, end, mediaStart = 0, playbackRate = 1, volume = 1 }: CompiledSound,
  fps: number,
  compositionSeconds: number,
  mediaSeconds: number,
): Omit<ImportedSound, 'id' | 'mediaId' | 'automation'> {
  // An end that does not lie after the start counts as unknown: the sound then runs for the
  // medium's length, but not past the composition. With start 1, end 0, a medium of 2 s and a
  // composition of 4 s, it ends at 3 s.
  const endSeconds = end > start ? end : Math.min(compositionSeconds, start + mediaSeconds)
  const durationInFrames = lengthInFrames(endSeconds - start, fps)
  // The source range is the clip's length times the rate: 60 frames at rate 2 use 120 frames of
  // the source.
  const sourceStart = secondsToFrames(mediaStart, fps)
  return {
    label: id,
    from: secondsToFrames(start, fps),
    durationInFrames,
    sourceStart,
    sourceEnd: sourceStart + Math.round(durationInFrames * playbackRate),
    speed: playbackRate,
    volume: decibels(volume),
  }
}

/** The volume lane of an element's `data-automation`, in the order of time. */
function audioAutomation(attribute: string | undefined): GainPoint[] {
  const automation = parseAutomation(attribute)
  // Any other version, and JSON that is no object, gives no automation instead of an error.
  if (automation?.version !== 1 || !Array.isArray(automation.lanes)) return []
  const points: unknown = automation.lanes.find((lane) => lane?.target === 'volume')?.points
  if (!Array.isArray(points)) return []
  // Points without a usable time or gain are dropped, negative ones are raised to 0, and sorting
  // comes last so that it sees the final times.
  return points
    .map((point) => ({ t: numberOf(point?.t), v: numberOf(point?.v) }))
    .filter(({ t, v }) => Number.isFinite(t) && Number.isFinite(v))
    .map(({ t, v }) => ({ t: Math.max(0, t), v: Math.max(0, v) }))
    .sort((one, other) => one.t - other.t)
}

function parseAutomation(attribute: string | undefined): { version?: unknown; lanes?: unknown } | null {
  try {
    // A missing or empty attribute parses as null; only malformed JSON reaches the catch.
    return JSON.parse(attribute || 'null')
  } catch {
    return null
  }
}

/** A number may stand there as a text. */
function numberOf(value: unknown): number {
  // Number turns an empty text and null into 0, which would pass as a real time or gain. Both
  // become NaN here, so that audioAutomation drops the point.
  return typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value ?? Number.NaN)
}

function decibels(gain: number): number {
  // Holds a clip's volume and its keyframes to the same bounds, -60 to 12 dB.
  return Math.min(Math.max(gainToDecibels(gain), MIN_VOLUME_DB), MAX_VOLUME_DB)
}
