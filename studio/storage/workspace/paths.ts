const CONTROL_OR_SEPARATOR = /[\p{Cc}\\:]/u
const SHA256 = /^[0-9a-f]{64}$/
const TEMPORARY_FILE = /\.[0-9a-f-]{36}\.tmp$/
const RESERVED_DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i
const RESERVED_MEDIA_NAMES = new Set([
  'metadata.json',
  'thumbnail.jpg',
  'thumbnail.meta.json',
  'source.link.json',
  'cache',
])
const MAX_FILE_NAME_LENGTH = 200

/** Of a project that is packed with its media. */
export const BUNDLE_EXTENSION = '.quobrix.zip'

export const PROJECTS_FOLDER: readonly string[] = ['projects']
export const MEDIA_FOLDER: readonly string[] = ['media']
export const PROJECT_INDEX_PATH: readonly string[] = ['app', 'project-index.json']
export const PRESETS_PATH: readonly string[] = ['app', 'presets.json']
export const EFFECT_PRESETS_PATH: readonly string[] = ['app', 'effect-presets.json']
export const TRANSITION_PRESETS_PATH: readonly string[] = ['app', 'transition-presets.json']
export const EASING_PRESETS_PATH: readonly string[] = ['app', 'easing-presets.json']
export const CAPTION_STYLES_PATH: readonly string[] = ['app', 'caption-styles.json']
export const BLUEPRINTS_PATH: readonly string[] = ['app', 'blueprints.json']
export const DELETED_MEDIA_PATH: readonly string[] = ['app', 'deleted-media.json']
/** With a folder for each series. */
export const SERIES_FOLDER = 'series'
export const SERIES_RECORD = 'series.json'

/** Folders of private storage with what was made of media and can be made again: an entry a medium or proxy. */
export const PRIVATE_CACHES = {
  filmstrips: 'filmstrips',
  waveforms: 'waveforms',
  reversedCopies: 'reverse-conforms',
  proxies: 'proxies',
}

/** Where jobs write new videos in private storage, until the library takes them over. */
export const SCRATCH_FOLDER = 'scratch'

/** The names of a path from outside; throws for one that could leave its folder. */
export function checkStoragePath(path: string): string[] {
  const names = typeof path === 'string' ? path.split('/') : []
  if (names.length === 0 || CONTROL_OR_SEPARATOR.test(path) || names.some(isNoName)) {
    throw new Error('Invalid OPFS path')
  }
  return names
}

export function assertStorageSegment(name: string): string {
  if (typeof name !== 'string' || isNoName(name) || name.includes('/') || CONTROL_OR_SEPARATOR.test(name)) {
    throw new Error('Invalid OPFS path segment')
  }
  return name
}

export function projectPath(projectId: string, ...names: string[]): string[] {
  return ['projects', projectId, ...names].map(assertStorageSegment)
}

export function mediaPath(mediaId: string, ...names: string[]): string[] {
  return ['media', mediaId, ...names].map(assertStorageSegment)
}

export function aiOutputPath(mediaId: string, kind: string): string[] {
  return mediaPath(mediaId, 'cache', 'ai', `${kind}.json`)
}

export function visionPath(mediaId: string, key: string, fileName?: string): string[] {
  return mediaPath(mediaId, 'cache', 'vision', key, ...(fileName === undefined ? [] : [fileName]))
}

/** The copy of the waveform beside the media. */
export function workspaceWaveformPath(mediaId: string): string[] {
  return mediaPath(mediaId, 'cache', 'waveform.bin')
}

/** What was learnt from a file's content, shared by all media that hold the same bytes. */
export function contentPath(contentHash: string, sampleIntervalSec?: number, ...names: string[]): string[] {
  if (!SHA256.test(contentHash)) throw new Error('Invalid content hash')
  const interval = sampleIntervalSec === undefined ? [] : [`every-${Math.round(sampleIntervalSec * 1000)}ms`]
  return ['content', contentHash, ...interval, ...names].map(assertStorageSegment)
}

export function exportsPath(projectId: string | null): string[] {
  return projectId === null ? ['exports'] : projectPath(projectId, 'exports')
}

/** Beside the target, so that a move is enough to put it in place. */
export function temporaryFileName(fileName: string): string {
  return `${fileName}.${crypto.randomUUID()}.tmp`
}

export function isTemporaryFileName(name: string): boolean {
  return TEMPORARY_FILE.test(name)
}

/** Lies in the folder of a medium until its record is written, and again while it is deleted. */
export const UNFINISHED_MARK = '.unfinished'

/** Whether a file of a media folder can be the source: not a record, not hidden, not a write that was cut off. */
export function isMediaSourceName(name: string): boolean {
  return !RESERVED_MEDIA_NAMES.has(name) && !name.startsWith('.') && !isTemporaryFileName(name)
}

/** One file name that every system takes, from a title or a name that somebody else chose. */
export function cleanFileName(name: string, fallback = 'untitled'): string {
  const plain = name
    .replace(/[\p{Cc}<>:"/\\|?*]+/gu, '-')
    .replace(/^[\s.]+|[\s.]+$/g, '')
    .normalize('NFC')
  const safe = RESERVED_DEVICE_NAME.test(plain) ? `file-${plain}` : plain || fallback
  if (safe.length <= MAX_FILE_NAME_LENGTH) return safe
  const { stem, extension } = splitFileName(safe)
  return `${stem.slice(0, MAX_FILE_NAME_LENGTH - extension.length).trimEnd()}${extension}`
}

/** `extension` begins with its point, and is empty without one. That of an exported project has two. */
export function splitFileName(name: string): { stem: string; extension: string } {
  const ending = name.endsWith(BUNDLE_EXTENSION) ? BUNDLE_EXTENSION : /\.[^.\s]{1,16}$/.exec(name)?.[0]
  const extension = ending && ending !== name ? ending : ''
  return { stem: name.slice(0, name.length - extension.length), extension }
}

function isNoName(name: string): boolean {
  return name === '' || name === '.' || name === '..'
}
