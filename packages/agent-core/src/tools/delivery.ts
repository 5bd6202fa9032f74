/*
 * Declares the tools that take work out of the project: saving it, bundling it, and writing
 * captions, a grade, a video or a preview. Video exports and previews are queued, so a call to one
 * of them gives a receipt with a job id, which the reading and cancelling tools then take. The
 * records hold wording and input schemas, not the work itself. Defaults such as quality or size
 * are filled in when the input is parsed, so they belong to the contract as much as the text does.
 */
import { z } from 'zod'
import { AGENT_FORMATS, EXPORT_FORMATS } from '../export-formats'
import {
  editArguments,
  idSchema,
  matteColorSchema,
  outputFileNameSchema,
  revisionSchema,
  videoKindSchema,
} from '../fields'
import { optionalFrame } from '../operations/shared-fields'
import type { ToolRecord } from '../records'
import { inWords } from '../wording/describe-schema'
import { prose } from './prose'
import { frameRangeSchema } from './shared-fields'

export const saveProject = {
  title: 'Save project',
  effect: 'delivery',
  description: 'Saves the project to its workspace folder on disk.',
  schema: z.strictObject({ expectedRevision: revisionSchema }),
} satisfies ToolRecord

export const exportProjectBundle = {
  title: 'Export editable project',
  effect: 'delivery',
  description: prose(`
    Saves the whole project with its media as one portable ".quobrix.zip" bundle in the project's exports
    folder. fileName is a name, never a path.`),
  schema: editArguments({ fileName: outputFileNameSchema }),
} satisfies ToolRecord

/**
 * The range is half open and the written times are rebased to its start. With fromFrame 300 at 30
 * frames a second, a caption that begins at frame 360 is written at 2 seconds, not 12.
 */
export const exportSubtitles = {
  title: 'Export subtitles',
  effect: 'delivery',
  description: prose(`
    Saves an SRT or WebVTT file of the captions visible in the frame range to the project's exports folder.
    The file's times start at 0 at fromFrame; toFrame is excluded. Source all writes every visible caption,
    transcript only those made from transcripts.`),
  schema: editArguments({
    format: z.enum(['srt', 'vtt']),
    fileName: outputFileNameSchema,
    range: frameRangeSchema,
    source: z.enum(['transcript', 'all']).default('all'),
  }),
} satisfies ToolRecord

/**
 * The literal list accepts exactly these three numbers, so 32 is refused rather than rounded. Size
 * grows with the cube: 17 points per axis make 4,913 entries, 33 make 35,937 and 65 make 274,625.
 */
export const exportLut = {
  title: 'Export grade as LUT',
  effect: 'delivery',
  description: prose(`
    Saves one clip's colour grade as a ".cube" 3D LUT in the project's exports folder, for grading other
    footage the same way in another application. It bakes the clip's colour effects that a LUT can carry, as
    they stand at frame, a timeline frame inside the clip (by default its first). Effects that a LUT cannot
    carry, such as blurs, vignettes and keys, are left out and named in the receipt. The size is in points
    per axis; 33 is usual.`),
  schema: editArguments({
    itemId: idSchema,
    fileName: outputFileNameSchema,
    frame: optionalFrame,
    size: z.literal([17, 33, 65]).default(33),
  }),
} satisfies ToolRecord

/**
 * The format list in the text and the enum both come from AGENT_FORMATS, so the two cannot drift
 * apart. loudness has no default on purpose of its fallback: left out, it stays undefined and the
 * project's setting, then kind, can decide, whereas "off" is an explicit choice. A default there
 * would cut that chain.
 */
export const exportProject = {
  title: 'Export project',
  effect: 'delivery',
  description: prose(`
    Queues an export of the frame range (toFrame excluded) as
    ${inWords(AGENT_FORMATS.map(describeFormat))}.
    A queued export is not finished: follow it with get_export_job. maxSize bounds the long edge of the
    picture and defaults to 1080, so a 1920 × 1080 project exports at 1080 × 608 unless you give 1920. A
    project file exports at its own size by default, and takes neither colorSpace nor matteColor. captions
    burns the captions into the picture or leaves them out. colorSpace is srgb; rec709 for
    broadcast; display-p3 only when the project works in P3; rec2020, hdr-pq and hdr-hlg for 10-bit VP9
    WebM. matteColor (by default black) fills behind the canvas's transparency when the delivery flattens
    it: in MP4, and in Rec.709, P3, Rec.2020 or HDR. loudness masters the mix to social (-14 LUFS) or web
    (-16 LUFS) behind a true-peak limiter at -1 dBTP, or leaves it (off). Without loudness the master
    follows the project's setting, else kind, the kind of the brief, as verify_video takes it: web for an
    explainer or other video, social for a promo or social post. On the main timeline a video ends with its
    picture: a range past the last frame that anything draws stops there.`),
  schema: editArguments({
    format: z.enum(AGENT_FORMATS),
    fileName: outputFileNameSchema,
    range: frameRangeSchema,
    quality: z.enum(['low', 'medium', 'high']).default('high'),
    maxSize: z.int().min(128).max(1920).default(1080),
    captions: z.enum(['burn', 'off']).default('burn'),
    colorSpace: z.enum(['srgb', 'rec709', 'display-p3', 'rec2020', 'hdr-pq', 'hdr-hlg']).default('srgb'),
    matteColor: matteColorSchema.optional(),
    loudness: z.enum(['social', 'web', 'off']).optional(),
    kind: videoKindSchema.optional(),
  }),
} satisfies ToolRecord

/**
 * The range is counted in frames and this schema knows no frame rate, so the 30 seconds cannot be
 * judged at this point: they are 900 frames at 30 frames a second but 1,800 at 60.
 */
export const previewTimeline = {
  title: 'Render short preview',
  effect: 'delivery',
  description: prose(`
    Renders a playable preview of the frame range, at most 30 seconds long, at 720p, with captions and the
    full mix, for the person to watch and listen to. Use it only when the person asks to watch one, never to
    check your own work: a render takes minutes and shows nothing that frames and contact sheets do not. The
    preview is queued: follow it with get_export_job. It shows up in the agent panel when it is ready.`),
  schema: editArguments({ range: frameRangeSchema }),
} satisfies ToolRecord

export const getExportJob = {
  title: 'Read export job',
  effect: 'read',
  description: prose(`
    Reads the progress or the final status of an export or preview that you started, by the job id of its
    receipt. Report a file as done only when this says so.`),
  schema: z.strictObject({ jobId: idSchema }),
} satisfies ToolRecord

export const cancelExport = {
  title: 'Cancel export',
  effect: 'delivery',
  description: 'Cancels an export or preview that you started, by its job id.',
  schema: z.strictObject({ jobId: idSchema }),
} satisfies ToolRecord

/**
 * Must stay a function declaration. exportProject calls it while the module is still loading,
 * above this line, which works because declarations are hoisted; a const arrow function here would
 * throw at import.
 */
function describeFormat(format: (typeof AGENT_FORMATS)[number]): string {
  // The separator is a middle dot with a space on each side. A label "A · B" gives name A and
  // codec B; without that exact separator the whole label becomes the name and codec is undefined.
  // Parts after the second are dropped.
  const [name, codec] = EXPORT_FORMATS[format].label.split(' · ')
  // A missing codec is what marks a format as sound only, so the label of a sound format must not
  // carry a second part, or the model would read it as video.
  return `${name} (${codec ? `${codec} video` : 'sound only'})`
}
