import type { SeriesEpisode, SeriesFlow, SeriesLook, SeriesRecord, SeriesSound } from './series-record'

const LANE_NAMES: Record<SeriesFlow['lanes'][number]['kind'], string> = {
  presenter: 'Presenter',
  footage: 'Footage',
  pictures: 'Pictures',
  graphics: 'Graphics',
  titles: 'Titles',
  captions: 'Captions',
  voice: 'Voice',
  music: 'Music',
  sounds: 'Sounds',
}
const MOST_SPANS = 12

/** What the agent reads before it makes an episode. */
export function seriesBriefMarkdown(series: SeriesRecord, episodeNumber: number): string {
  const { name, rules, sound, flow, episodes } = series
  const soundLines = seriesSoundLines(sound)
  return [
    `# ${name}: episode ${episodeNumber}`,
    '',
    `This project is an episode of the series "${name}". A series carries a style, never content: write the script and make every picture and graphic new for this episode's topic, in the style below. Follow \`quobrix docs series-episode\`.`,
    '',
    '## Rules',
    '',
    ...(rules.length > 0
      ? rules.map(({ text }) => `- ${text}`)
      : ['None yet. The person adds them on the series page, or asks you to remember one.']),
    '',
    '## Sound',
    '',
    ...(soundLines.length > 0 ? soundLines : ['Nothing is set. Use what the request names, or ask.']),
    '',
    '## Look',
    '',
    ...seriesLookLines(series),
    '',
    '## Flow',
    '',
    `How the video the style was read from is put together, ${Math.round(flow.seconds)} s long. Follow it unless a rule or the topic says otherwise; it is a description, not a limit.`,
    '',
    ...flowLines(flow),
    '',
    '## Episodes so far',
    '',
    ...episodeLines(episodes, episodeNumber),
    '',
  ].join('\n')
}

export function seriesSoundLines({ presenter, voice, music, language }: SeriesSound): string[] {
  const lines: string[] = []
  if (presenter) lines.push(`- Presenter: ${withId(presenter, 'actor', 'quobrix avatar list')}`)
  if (voice) lines.push(`- Voice: ${withId(voice, 'voice', 'quobrix audio options --category voices')}`)
  if (music) lines.push(`- Music: ${music.name}, in the library [asset ${music.mediaId}]`)
  if (language) lines.push(`- Language: ${language.name} [${language.code}]`)
  return lines
}

function seriesLookLines({ canvas, look }: Pick<SeriesRecord, 'canvas' | 'look'>): string[] {
  const { width, height, fps } = canvas
  const { colors, fonts, captionLook } = look
  const lines = [`- Frame: ${width} × ${height} at ${fps} fps (this project is already that size)`]
  if (colors.length > 0) lines.push(`- Colours, most used first: ${colors.join(', ')}`)
  if (fonts.length > 0) lines.push(`- Typefaces, most used first: ${fonts.join(', ')}`)
  if (captionLook) lines.push(captionLookLine(captionLook))
  if (colors.length > 0 || fonts.length > 0) {
    lines.push('- Where a reference graphic uses other colours or typefaces, the ones above win.')
  }
  return [...lines, '- `README.md` beside this file lists the graphics to read for the look and motion.']
}

export function captionLookLine(look: NonNullable<SeriesLook['captionLook']>): string {
  const { id, name, fontSizeMultiplier, xPercent, yPercent, casing } = look
  const style = id
    ? `the built-in style "${name}" [recipe ${id}]`
    : `a look made by hand from "${name}": use the closest built-in style and say so`
  const settings = [
    fontSizeMultiplier !== undefined && `size × ${fontSizeMultiplier}`,
    xPercent !== undefined && `x ${xPercent} %`,
    yPercent !== undefined && `y ${yPercent} %`,
    casing && casing !== 'source' && `${casing} case`,
  ].filter(Boolean)
  return `- Captions: ${[style, ...settings].join(', ')}; \`quobrix caption style\` sets these`
}

function withId({ id, name }: { id?: string; name: string }, kind: string, command: string): string {
  return id ? `${name} [${kind} ${id}]` : `${name} (find the ID with \`${command}\`)`
}

function flowLines({ lanes, captionWords }: SeriesFlow): string[] {
  if (lanes.length === 0) return ['Nothing was on its timeline.']
  const lines = lanes.map(({ kind, clips, seconds, spans }) => {
    const shown = spans.slice(0, MOST_SPANS).map(([start, end]) => `${start}–${end}`)
    const more = spans.length > MOST_SPANS ? ` and ${spans.length - MOST_SPANS} more` : ''
    const count = clips === 1 ? '1 clip' : `${clips} clips`
    return `- ${LANE_NAMES[kind]}: ${count}, ${seconds} s in all, at ${shown.join(', ')} s${more}`
  })
  if (!captionWords) return lines
  const { min, median, max } = captionWords
  return [...lines, `- Words that show together in the captions: ${median}, from ${min} to ${max}`]
}

function episodeLines(episodes: readonly SeriesEpisode[], upTo: number): string[] {
  const made = episodes.filter(({ number }) => number !== upTo)
  return made.length > 0
    ? made.map(({ number, title, projectId }) => `- ${number}: ${title} [project ${projectId}]`)
    : ['None. This is the first.']
}
