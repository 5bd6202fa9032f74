/*
 * Turns a table of caption looks into HTML scenes that can be stored. A look is found by its id,
 * and its style sheet, script and fonts go into the scene together with two controls, whose
 * defaults come from the table and the canvas. The words themselves are not part of the scene: its
 * script gets them as input with each frame.
 */
import type { GraphicControl } from '@quobrix/agent-core/graphics/controls'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import type { Size } from '@/base/geometry'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { kineticLook, popLook, sweepLook } from './look-scripts'

type SceneFont = GraphicScene['fonts'][number]

interface LookTemplate {
  id: string
  label: string
  fonts: SceneFont[]
  css: string
  javascript: string
  wordsPerPage: number
  /** Of the canvas's height. */
  fontSize: number
}

/** Longer than any clip: the lines tell when the look ends. */
const DURATION_SECONDS = 3600

/**
 * The Record type asks for a rule for each scene font, so a new font doesn't compile until it has
 * one here.
 */
const FONT_RULES: Record<SceneFont, string> = {
  inter: fontRule('Inter', 'inter', '100 900'),
  'hubot-regular': fontRule('Hubot Sans', 'hubot-regular', '400'),
  'hubot-black': fontRule('Hubot Sans', 'hubot-black', '900'),
  'junicode-regular': fontRule('Junicode', 'junicode-regular'),
}

const TEMPLATES: readonly LookTemplate[] = [
  { id: 'html-pop', label: 'Pop', fonts: ['hubot-black'], ...popLook, wordsPerPage: 3, fontSize: 0.06 },
  { id: 'html-sweep', label: 'Sweep', fonts: ['inter'], ...sweepLook, wordsPerPage: 5, fontSize: 0.045 },
  {
    id: 'html-kinetic',
    label: 'Kinetic',
    fonts: ['hubot-black', 'junicode-regular'],
    ...kineticLook,
    wordsPerPage: 4,
    fontSize: 0.075,
  },
]

/** Looks that a code layer draws from the words of the captions. */
export const captionLookTemplates: readonly { id: string; label: string }[] = TEMPLATES.map(
  ({ id, label }) => ({ id, label }),
)

/** The scene to store and bind to lines. Throws for an unknown look. */
export function buildCaptionLookScene(id: string, canvas: Size, fps: number): GraphicScene {
  const template = TEMPLATES.find((entry) => entry.id === id)
  if (!template) throw new Error(`There is no caption look "${id}".`)
  const { label, fonts, css, javascript, wordsPerPage, fontSize } = template
  return {
    version: 1,
    kind: 'html',
    name: label,
    width: Math.round(canvas.width),
    height: Math.round(canvas.height),
    fps,
    durationFrames: secondsToFrames(DURATION_SECONDS, fps),
    html: '<div id="captions"></div>',
    css: [...fonts.map((font) => FONT_RULES[font]), css].join('\n'),
    javascript,
    controls: [perPageParameter(wordsPerPage), sizeParameter(canvas.height * fontSize)],
    background: 'transparent',
    assets: [],
    fonts,
  }
}

/**
 * The scene's script reads this value as controls.perPage, so the id must stay the same in both
 * places.
 */
function perPageParameter(wordsPerPage: number): GraphicControl {
  const range = { min: 1, max: 12, step: 1 }
  return { id: 'perPage', label: 'Words per page', kind: 'number', default: wordsPerPage, ...range }
}

function sizeParameter(pixels: number): GraphicControl {
  const [min, max] = [16, 240]
  // A canvas 1080 high with a share of 0.06 gives 64.8, so 65; one 180 high with 0.045 gives 8.1,
  // which is raised to 16.
  const size = Math.min(max, Math.max(min, Math.round(pixels)))
  return { id: 'size', label: 'Size', kind: 'number', default: size, min, max, step: 1 }
}

function fontRule(family: string, file: string, weight?: string): string {
  // Without a weight the descriptor is left out, and CSS then takes the face as normal weight.
  const weightRule = weight ? ` font-weight: ${weight};` : ''
  return `@font-face { font-family: '${family}'; src: url('assets/${file}.woff2');${weightRule} }`
}
