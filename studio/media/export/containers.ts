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

/** With `fastStart` the movie box comes first, for which all media wait in memory. Any unknown container is MP4. */
export function createOutputFormat(
  container: string,
  options: { fastStart?: boolean; onMoov?: IsobmffOutputFormatOptions['onMoov'] } = {},
): OutputFormat {
  const { fastStart = false, onMoov } = options
  const movieOptions: IsobmffOutputFormatOptions = { fastStart: fastStart ? 'in-memory' : false, onMoov }
  switch (container) {
    case 'mov':
      return new MovOutputFormat(movieOptions)
    case 'webm':
      return new WebMOutputFormat()
    case 'mkv':
      return new MkvOutputFormat()
    case 'mp3':
      return new Mp3OutputFormat()
    case 'aac':
      return new AdtsOutputFormat()
    case 'wav':
      return new WavOutputFormat()
    default:
      return new Mp4OutputFormat(movieOptions)
  }
}
