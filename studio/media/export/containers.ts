/*
 * Makes the mediabunny output format for an export container. The movie options reach only the
 * writers of the MP4 and MOV family; the others ignore them.
 */
import type { ExportContainer } from '@quobrix/agent-core/export-formats'
import {
  AdtsOutputFormat,
  type IsobmffOutputFormatOptions,
  MkvOutputFormat,
  MovOutputFormat,
  Mp3OutputFormat,
  Mp4OutputFormat,
  type OutputFormat,
  WavOutputFormat,
  WebMOutputFormat,
} from 'mediabunny'

const WRITERS: Record<ExportContainer, (movie: IsobmffOutputFormatOptions) => OutputFormat> = {
  mp4: (movie) => new Mp4OutputFormat(movie),
  m4a: (movie) => new Mp4OutputFormat(movie),
  mov: (movie) => new MovOutputFormat(movie),
  webm: () => new WebMOutputFormat(),
  mkv: () => new MkvOutputFormat(),
  mp3: () => new Mp3OutputFormat(),
  aac: () => new AdtsOutputFormat(),
  wav: () => new WavOutputFormat(),
}

/** With `fastStart` the movie box comes first, for which all media wait in memory. Any unknown container is MP4. */
export function createOutputFormat(
  container: ExportContainer,
  options: { fastStart?: boolean; onMoov?: IsobmffOutputFormatOptions['onMoov'] } = {},
): OutputFormat {
  const { fastStart = false, onMoov } = options
  const write = WRITERS[container] ?? WRITERS.mp4
  // False is passed outright, because mediabunny chooses by the kind of target when `fastStart` is
  // left undefined.
  return write({ fastStart: fastStart ? 'in-memory' : false, onMoov })
}
