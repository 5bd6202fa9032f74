/** Their picture codecs, the best first; the file is written by `createOutputFormat`. */
export const VIDEO_CONTAINERS = {
  mp4: { mimeType: 'video/mp4', codecs: ['avc', 'hevc', 'av1', 'vp9'], audioCodec: 'aac' },
  webm: { mimeType: 'video/webm', codecs: ['vp9', 'av1', 'vp8'], audioCodec: 'opus' },
  mov: { mimeType: 'video/mov', codecs: ['avc', 'hevc'], audioCodec: 'aac' },
  mkv: { mimeType: 'video/x-matroska', codecs: ['avc', 'vp9', 'hevc', 'av1', 'vp8'], audioCodec: 'aac' },
} as const

/** Of sound alone. */
const SOUND_CONTAINERS = {
  mp3: { mimeType: 'audio/mpeg', audioCodec: 'mp3' },
  wav: { mimeType: 'audio/wav', audioCodec: 'pcm-s16' },
  m4a: { mimeType: 'audio/mp4', audioCodec: 'aac' },
  aac: { mimeType: 'audio/aac', audioCodec: 'aac' },
} as const

/**
 * Sound follows video here, and `ENGINE_CONTAINERS` inherits that order. A key present in both
 * groups would take the sound entry.
 */
export const EXPORT_CONTAINERS = { ...VIDEO_CONTAINERS, ...SOUND_CONTAINERS }

export type VideoContainer = keyof typeof VIDEO_CONTAINERS
export type SoundContainer = keyof typeof SOUND_CONTAINERS
export type ExportContainer = keyof typeof EXPORT_CONTAINERS
/**
 * Drawn from the lists above, so a codec added there joins this type by itself. It depends on
 * their `as const`; without it this would be plain `string`.
 */
export type VideoCodec = (typeof VIDEO_CONTAINERS)[VideoContainer]['codecs'][number]
export type AudioCodec = (typeof EXPORT_CONTAINERS)[ExportContainer]['audioCodec']

/**
 * Narrows the type for the caller: after a true answer `container` is a sound container, after a
 * false one a video container.
 */
export function isSoundContainer(container: ExportContainer): container is SoundContainer {
  return container in SOUND_CONTAINERS
}

/**
 * Gives one container per codec, not every one that could hold it: `av1` and `vp9` go to webm
 * although mp4 lists them too. The answer is never mov or mkv.
 */
export function containerOfCodec(codec: VideoCodec): 'mp4' | 'webm' {
  return codec === 'avc' || codec === 'hevc' ? 'mp4' : 'webm'
}

/** The engine writes AAC as M4A. */
export const ENGINE_CONTAINERS = (Object.keys(EXPORT_CONTAINERS) as ExportContainer[]).filter(
  (container) => container !== 'aac',
)

/** What the export dialog offers, in its order. */
export const EXPORT_FORMATS = {
  mp4: { label: 'MP4 · H.264', mode: 'video', codec: 'h264', videoContainer: 'mp4' },
  hevc: { label: 'MP4 · H.265', mode: 'video', codec: 'hevc', videoContainer: 'mp4' },
  mov: { label: 'MOV · H.264', mode: 'video', codec: 'h264', videoContainer: 'mov' },
  mkv: { label: 'MKV · H.264', mode: 'video', codec: 'h264', videoContainer: 'mkv' },
  webm: { label: 'WebM · VP9', mode: 'video', codec: 'vp9', videoContainer: 'webm' },
  av1: { label: 'WebM · AV1', mode: 'video', codec: 'av1', videoContainer: 'webm' },
  mp3: { label: 'MP3', mode: 'audio', codec: 'h264', audioContainer: 'mp3' },
  aac: { label: 'AAC', mode: 'audio', codec: 'h264', audioContainer: 'aac' },
  wav: { label: 'WAV', mode: 'audio', codec: 'h264', audioContainer: 'wav' },
} as const

/**
 * Not the same set as `ExportContainer`: `hevc` and `av1` are formats without a container of that
 * name, and `m4a` is a container without a format.
 */
export type ExportFormatId = keyof typeof EXPORT_FORMATS

/** Those that a tool's call may name. The engine takes them as containers. */
export const AGENT_FORMATS = ['mp4', 'webm', 'wav'] as const satisfies (ExportFormatId & ExportContainer)[]
