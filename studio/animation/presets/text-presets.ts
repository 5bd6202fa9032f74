/*
 * Lists the text presets of two engines in one catalogue. Those of the motion slots are derived
 * from the look table, so a look added there appears here without further work. Those of the
 * animators are written out below, with `define` filling in the shared fields and `staggered` the
 * usual kind of animator. The animator presets give their timing in seconds, whereas the looks
 * count frames. Everything is built once, while the module loads.
 */
import { type EasingId, titleFromId } from '@quobrix/agent-core/catalogue/easings'
import type { TextCaretSettings, TextUnit, UnitOrder } from '@/document/records'
import type {
  AnimatorDefinition,
  AnimatorPreset,
  PresetLabel,
  PresetSlot,
  PresetThumbnail,
  SlotPreset,
  TextPreset,
} from './records'
import { textMotionLookList } from './text-motion-looks'

/**
 * This and the colour below must stand before the preset table, which reads them while the module
 * loads; a constant declared after it would throw.
 */
const TYPING_CARET: TextCaretSettings = { style: 'bar', widthEm: 0.08, blinkSeconds: 1, holdSeconds: 2 }
/**
 * Shared by `karaoke-fill` and `word-highlight`, so a change here recolours both.
 */
const ACCENT = '#ffd166'

/**
 * The look's id gets the prefix `text:` for the catalogue, as in `text:rise`, while `legacyId`
 * keeps the bare `rise` under which a slot stores the look and textMotionLooks finds it. The tags
 * are empty, so these presets offer no search words beyond their names.
 */
const motionSlotPresets = textMotionLookList.map(
  ([legacyId, { name, slot, thumbnail }]): SlotPreset => ({
    id: `text:${legacyId}`,
    name,
    labelKey: legacyId,
    category: slot,
    tags: [],
    library: 'text',
    slot,
    engine: 'text-motion',
    legacyId,
    thumbnail,
  }),
)

/**
 * The pair after the slot is how long one unit moves and how far apart two units start, both in
 * seconds: `slam` has 0.28 and 0.14, so its third word starts at 0.28 and ends at 0.56. Positions
 * are multiples of the font size. `bounce-drop`, `elastic-pop` and `flip-up` use two animators
 * because their easings rebound or overshoot; the fade has its own smooth easing, so that the
 * opacity does not swing along with the movement. `stagger` moves units one after another by that
 * pace, and the loops give a record of wiggle settings in place of a named selector.
 */
const animatorPresets: readonly AnimatorPreset[] = [
  define('waterfall', 'in', [0.5, 0.035], 'ease-out-cubic', {
    thumbnail: { motion: 'enter', from: { y: -0.6, opacity: 0 } },
    tags: ['fall', 'letters', 'soft'],
    animators: [staggered({ position: [0, -1.1], opacity: 0 })],
  }),
  define('typewriter-caret', 'in', [0, 0.06], 'linear', {
    basedOn: 'characters',
    thumbnail: { motion: 'enter', from: { opacity: 0 }, ease: 'linear' },
    tags: ['cursor', 'code'],
    aliases: ['typing', 'terminal'],
    animators: [staggered({ opacity: 0 })],
    caret: TYPING_CARET,
  }),
  define('slam', 'in', [0.28, 0.14], 'ease-in-quart', {
    basedOn: 'words',
    thumbnail: { motion: 'enter', from: { scale: 2.2, opacity: 0 } },
    tags: ['bold', 'fast'],
    aliases: ['stamp', 'impact'],
    animators: [staggered({ scale: [260, 260], opacity: 0, blur: 0.08 })],
  }),
  define('word-rise', 'in', [0.55, 0.07], 'ease-out-quart', {
    basedOn: 'words',
    thumbnail: { motion: 'enter', from: { y: 0.5, opacity: 0 } },
    tags: ['soft', 'subtitle'],
    animators: [staggered({ position: [0, 0.7], opacity: 0 })],
  }),
  define('line-reveal', 'in', [0.6, 0.12], 'ease-out-quart', {
    basedOn: 'lines',
    thumbnail: { motion: 'enter', from: { x: -0.5, opacity: 0 } },
    tags: ['calm'],
    animators: [staggered({ position: [-1.4, 0], opacity: 0 })],
  }),
  define('bounce-drop', 'in', [0.75, 0.05], 'ease-out-bounce', {
    thumbnail: { motion: 'enter', from: { y: -0.8 }, ease: 'bounce' },
    tags: ['playful', 'fall'],
    animators: [staggered({ position: [0, -1.8] }), staggered({ opacity: 0 }, 'ease-out-expo')],
  }),
  define('elastic-pop', 'in', [0.7, 0.06], 'ease-out-elastic', {
    basedOn: 'words',
    thumbnail: { motion: 'enter', from: { scale: 0.2, opacity: 0 }, ease: 'overshoot' },
    tags: ['playful', 'spring'],
    animators: [staggered({ scale: [0, 0] }), staggered({ opacity: 0 }, 'ease-out-expo')],
  }),
  define('focus-pull', 'in', [0.7, 0.06], 'ease-out-cubic', {
    basedOn: 'words',
    thumbnail: { motion: 'enter', from: { scale: 1.15, opacity: 0 } },
    tags: ['blur', 'film', 'soft'],
    animators: [staggered({ blur: 0.35, scale: [112, 112], opacity: 0 })],
  }),
  define('track-in', 'in', [0.9, 0.02], 'ease-out-quart', {
    order: 'center',
    thumbnail: { motion: 'enter', from: { scale: 1.3, opacity: 0 } },
    tags: ['spacing', 'film', 'title'],
    animators: [staggered({ tracking: 0.45, opacity: 0 })],
  }),
  define('flip-up', 'in', [0.6, 0.04], 'ease-out-back', {
    thumbnail: { motion: 'enter', from: { y: 0.3, scale: 0.6, opacity: 0 }, ease: 'overshoot' },
    tags: ['turn', 'playful'],
    animators: [
      staggered({ scale: [100, 0], position: [0, 0.35] }),
      staggered({ opacity: 0 }, 'ease-out-expo'),
    ],
  }),
  define('gather', 'in', [0.8, 0.025], 'ease-out-expo', {
    order: 'random',
    thumbnail: { motion: 'enter', from: { x: 0.5, y: -0.5, rotate: 40, opacity: 0 } },
    tags: ['letters', 'chaos'],
    aliases: ['scatter-in'],
    animators: [staggered({ position: [1.2, -1.6], rotation: 55, opacity: 0 })],
  }),
  define('decode', 'in', [0.6, 0.04], 'ease-out-expo', {
    thumbnail: { motion: 'enter', from: { opacity: 0.2 }, ease: 'linear' },
    tags: ['code', 'tech'],
    aliases: ['scramble', 'decrypt'],
    animators: [staggered({ opacity: 0 })],
    decode: true,
  }),
  define('waterfall-out', 'out', [0.4, 0.03], 'ease-in-cubic', {
    thumbnail: { motion: 'exit', to: { y: 0.6, opacity: 0 } },
    tags: ['fall', 'letters'],
    animators: [staggered({ position: [0, 1.1], opacity: 0 })],
  }),
  define('fly-up', 'out', [0.4, 0.06], 'ease-in-cubic', {
    basedOn: 'words',
    thumbnail: { motion: 'exit', to: { y: -0.6, opacity: 0 } },
    tags: ['fast'],
    animators: [staggered({ position: [0, -1.2], opacity: 0 })],
  }),
  define('dissolve-words', 'out', [0.5, 0.06], 'ease-in-sine', {
    basedOn: 'words',
    order: 'random',
    thumbnail: { motion: 'exit', to: { opacity: 0 } },
    tags: ['fade', 'calm'],
    animators: [staggered({ opacity: 0, blur: 0.12 })],
  }),
  define('track-out', 'out', [0.7, 0.015], 'ease-in-cubic', {
    order: 'edges',
    thumbnail: { motion: 'exit', to: { scale: 1.3, opacity: 0 } },
    tags: ['spacing', 'film', 'title'],
    animators: [staggered({ tracking: 0.45, opacity: 0 })],
  }),
  define('scatter-out', 'out', [0.6, 0.02], 'ease-in-cubic', {
    order: 'random',
    thumbnail: { motion: 'exit', to: { x: 0.5, y: 0.5, rotate: 40, opacity: 0 } },
    tags: ['letters', 'chaos'],
    aliases: ['scatter'],
    animators: [staggered({ position: [1.1, 1.5], rotation: 50, opacity: 0 })],
  }),
  define('karaoke-fill', 'emphasis', [0.3, 0.3], 'linear', {
    basedOn: 'words',
    thumbnail: { motion: 'pulse' },
    tags: ['lyrics', 'captions', 'color'],
    aliases: ['karaoke'],
    animators: [{ properties: { fillColor: ACCENT }, selector: 'fill' }],
  }),
  define('word-highlight', 'emphasis', [0.3, 0.3], 'linear', {
    basedOn: 'words',
    thumbnail: { motion: 'flash' },
    tags: ['captions', 'speech', 'color'],
    aliases: ['highlight'],
    animators: [{ properties: { fillColor: ACCENT, scale: [108, 108] }, selector: 'step' }],
  }),
  define('shine', 'emphasis', [1.1, 0], 'ease-in-out-sine', {
    thumbnail: { motion: 'flash' },
    tags: ['light', 'logo'],
    aliases: ['glint'],
    animators: [{ properties: { fillColor: '#ffffff', fillAlpha: 0.85 }, selector: 'sweep' }],
  }),
  define('ripple', 'emphasis', [1, 0], 'ease-in-out-sine', {
    thumbnail: { motion: 'drift' },
    tags: ['playful'],
    animators: [{ properties: { position: [0, -0.25], scale: [110, 110] }, selector: 'sweep' }],
  }),
  define('float', 'loop', [2, 0], 'linear', {
    basedOn: 'words',
    thumbnail: { motion: 'drift' },
    tags: ['calm', 'dream'],
    animators: [
      {
        properties: { position: [0.06, 0.1], rotation: 1.5 },
        selector: { wigglesPerSecond: 0.5, correlation: 20, minAmount: -100 },
      },
    ],
  }),
  define('jitter', 'loop', [0.1, 0], 'linear', {
    thumbnail: { motion: 'jitter' },
    tags: ['nervous', 'hand-drawn'],
    aliases: ['shake'],
    animators: [
      {
        properties: { position: [0.03, 0.03], rotation: 3 },
        selector: { wigglesPerSecond: 9, correlation: 0, minAmount: -100 },
      },
    ],
  }),
  define('neon-flicker', 'loop', [0.1, 0], 'linear', {
    thumbnail: { motion: 'flash' },
    tags: ['light', 'sign', 'night'],
    flicker: true,
    animators: [
      {
        properties: { opacity: 0.3 },
        selector: { wigglesPerSecond: 12, correlation: 60, minAmount: 0 },
      },
    ],
  }),
]

/**
 * The slot presets come first, and `engine` tells the two kinds apart. Both share the prefix
 * `text:`, so a new animator key must not repeat the id of a look: `typewriter-caret` can stand
 * beside `typewriter`, but a second `typewriter` would give two presets one id.
 */
export const textPresets: readonly TextPreset[] = [...motionSlotPresets, ...animatorPresets]

/**
 * One key yields the id, the label key and the name, so `word-rise` has the id `text:word-rise`.
 * Applied animators record that id as their source, so renaming a key cuts the link from clips
 * that already use it. The slot serves as the category too.
 */
function define(
  key: PresetLabel,
  slot: PresetSlot,
  [durationSeconds, staggerSeconds]: readonly [durationSeconds: number, staggerSeconds: number],
  easing: EasingId,
  {
    basedOn = 'characters-excluding-spaces',
    order = 'forward',
    ...details
  }: Pick<AnimatorPreset, 'tags' | 'aliases' | 'flicker' | 'animators' | 'decode' | 'caret'> & {
    /**
     * Required here, so an animator preset without a preview does not compile.
     */
    thumbnail: PresetThumbnail
    /**
     * Left out, the units are single characters with the spaces not counted, so a gap between
     * words costs no extra stagger.
     */
    basedOn?: TextUnit
    /**
     * Left out, the units start in reading order; `track-in` and `gather` are among those that set
     * another.
     */
    order?: UnitOrder
  },
): AnimatorPreset {
  // The basis and the order are taken out of the details first, since the order belongs inside
  // `timing` and not beside it. The easing there is the one for the whole preset, and a single
  // animator can carry its own. The details are spread last, but their type admits none of the
  // fields set above, so they only add to them.
  return {
    id: `text:${key}`,
    name: titleFromId(key),
    labelKey: key,
    category: slot,
    library: 'text',
    slot,
    engine: 'animators',
    basedOn,
    timing: { durationSeconds, staggerSeconds, easing: { type: easing }, order },
    ...details,
  }
}

/**
 * The properties describe a unit away from its resting state: where it comes from in an `in`
 * preset and where it goes in an `out` preset. That is why `waterfall` starts at -1.1 with opacity
 * 0, and `waterfall-out` ends at 1.1 with opacity 0.
 */
function staggered(properties: AnimatorDefinition['properties'], easing?: EasingId): AnimatorDefinition {
  // Without an easing the key is left out altogether, so the definition has none of its own beside
  // the preset's timing.
  return { properties, selector: 'stagger', ...(easing && { easing: { type: easing } }) }
}
