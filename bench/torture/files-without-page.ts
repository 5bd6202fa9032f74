/*
 * Supplies the kinds of file that can be read in Node without a page, each as an undamaged
 * original and a function that reads it. Some originals are made while the module loads, by a
 * writer of the studio or by FFmpeg. Where a reader tells of trouble in its result instead of
 * throwing, the function here turns that into an error, so that refusals all look alike to the
 * caller.
 */
import { execFileSync } from 'node:child_process'
import { parseCubeLut, writeCubeLut } from '@/effects/lut'
import { readShaderImport } from '@/gpu/shaders/import/read-import'
import type { ShaderDialect } from '@/gpu/shaders/import/records'
import { whisperRun } from '@/headless/lib/heard-speech'
import { readEmbeddedSubtitleTracks } from '@/text/captions/subtitle-files'
import { importHotkeyPreset } from '@/ui/shell/editor/hotkey-presets'
import { FFMPEG } from '../../e2e/terminal'

/**
 * read may answer at once or with a promise; its result is ignored, and only an error or a
 * rejection counts.
 */
interface Kind {
  original: string | Uint8Array
  /** Throws why the file is refused. */
  read(bytes: Uint8Array): unknown
}

/**
 * Both cues end within the first second, the length of the video they are packed with.
 */
const SUBTITLES = `1
00:00:00,100 --> 00:00:00,500
<i>Harbour</i>

2
00:00:00,500 --> 00:00:00,900
The pier & <b>a boat</b>
`
/**
 * With a JSON header, a macro and code, damage can strike each of the three.
 */
const ISF = `/*{ "DESCRIPTION": "Haze", "CREDIT": "by Mara", "INPUTS": [
  { "NAME": "inputImage", "TYPE": "image" },
  { "NAME": "amount", "TYPE": "float", "MIN": 0.0, "MAX": 1.0, "DEFAULT": 0.5 }
] }*/
#define MIX(a, b) mix(a, b, amount)
void main() { gl_FragColor = MIX(IMG_THIS_PIXEL(inputImage), vec4(1.0)); }`
const SHADERTOY = `#define TURN(a) mat2(cos(a), -sin(a), sin(a), cos(a))
void mainImage(out vec4 color, in vec2 place) {
  vec2 at = TURN(iTime) * (place / iResolution.xy);
  for (int step = 0; step < 8; step++) at = abs(at) - 0.3;
  color = vec4(at, 0.5, 1.0);
}`

/** What the studio reads from texts and bytes alone, by the name of an undamaged file. */
export const KINDS_WITHOUT_PAGE: Readonly<Record<string, Kind>> = {
  'a.cube': {
    original: writeCubeLut('Dusk', 4, new Float32Array(4 ** 3 * 3).fill(0.5)),
    // The original has 4³ = 64 entries of three values, so 192 numbers.
    read: (bytes) => parseCubeLut(textOf(bytes)),
  },
  'keys.json': {
    original: JSON.stringify({
      schema: 'quobrix-studio-hotkeys',
      version: 1,
      commands: [
        { id: 'UNDO', label: 'Undo', binding: 'mod+u' },
        { id: 'PLAY_PAUSE', binding: 'k' },
      ],
    }),
    read(bytes) {
      const { importedCommandCount } = importHotkeyPreset(JSON.parse(textOf(bytes)))
      // A preset can be well formed and still hold nothing that is known here; that counts as
      // refused too.
      if (importedCommandCount === 0) throw new Error('no known command')
    },
  },
  'heard.json': {
    original: JSON.stringify({
      params: { model: 'ggml-base.bin', language: 'en' },
      transcription: [
        {
          tokens: [
            { text: ' The', offsets: { from: 0, to: 300 } },
            { text: ' pier', offsets: { from: 300, to: 800 } },
          ],
        },
      ],
    }),
    // Broken JSON already throws in JSON.parse, so whisperRun meets only damage that leaves the
    // text well formed.
    read: (bytes) => whisperRun(JSON.parse(textOf(bytes))),
  },
  'subtitles.mkv': {
    original: execFileSync(
      FFMPEG,
      [
        ...['-v', 'error', '-i', '-', '-f', 'lavfi', '-i', 'testsrc2=s=64x36:r=10:d=1'],
        ...['-map', '1', '-map', '0', '-map', '0', '-c:s:0', 'srt', '-c:s:1', 'ass', '-f', 'matroska', '-'],
      ],
      { input: SUBTITLES },
    ),
    async read(bytes) {
      const tracks = await readEmbeddedSubtitleTracks(new Blob([bytes as BlobPart]), {})
      // every is also true for an empty list, so a file without tracks is refused like one whose
      // tracks are all empty. A single cue is enough to pass.
      if (tracks.every(({ cues }) => cues.length === 0)) throw new Error('no subtitles')
    },
  },
  'isf.fs': shaderKind('isf', ISF),
  'toy.glsl': shaderKind('shadertoy', SHADERTOY),
}

function shaderKind(dialect: ShaderDialect, original: string): Kind {
  return {
    original,
    read(bytes) {
      const read = readShaderImport({
        dialect,
        source: textOf(bytes),
        canvas: { width: 320, height: 180 },
        kind: 'generator',
      })
      // The reader returns its issues instead of throwing them; joined, they make one reason.
      if ('issues' in read) throw new Error(read.issues.map(({ message }) => message).join(' '))
    },
  }
}

function textOf(bytes: Uint8Array): string {
  // Bytes that aren't valid UTF-8 become replacement characters instead of an error, so the damage
  // reaches the parser.
  return new TextDecoder().decode(bytes)
}
