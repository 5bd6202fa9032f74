/*
 * Lists the transitions a project can use, with their texts, limits and settings, and finds one by
 * its id. The list is built once, while the module loads: each entry goes through `define` or
 * `defineIris`, its numeric settings through `number`, and the finished list is then indexed by
 * id. The builders are function declarations and may stand below the list, but `TIMINGS` and
 * `DIRECTIONS` are constants and have to come before it, or loading would throw.
 */
import type { TransitionDefinition, TransitionParameter } from '../records'

/**
 * Each entry gets this very array, not a copy, so changing it through one definition would change
 * it for all. `define` takes no other timings: an entry that needs its own has to spread the
 * result and replace the field, as `defineIris` does with the durations.
 */
const TIMINGS = ['linear', 'ease-in', 'ease-out', 'ease-in-out']
/**
 * `satisfies` checks the words against the directions a definition may have, yet leaves the
 * constant a plain array; the field's own type would also allow it to be undefined. Entries share
 * the array, so it must not be changed in place. `edgeWipe` writes its own list, with top and
 * bottom first.
 */
const DIRECTIONS = [
  'from-left',
  'from-right',
  'from-top',
  'from-bottom',
] satisfies TransitionDefinition['directions']

/** In the order in which lists show them. */
export const transitionDefinitions: readonly TransitionDefinition[] = [
  define('dissolve', 'Dissolve', 'dissolve', 'Blend', 'Fade evenly from one clip into the next'),
  define(
    'additiveDissolve',
    'Additive Dissolve',
    'dissolve',
    'SunMedium',
    'Add the light of both clips, like a double exposure',
  ),
  define(
    'blurDissolve',
    'Blur Dissolve',
    'dissolve',
    'Focus',
    'Go out of focus and come back on the next clip',
    {
      parameters: [number('blur', 'Blur', 1, 0, 3, 0.05, 'How far the picture goes out of focus')],
    },
  ),
  define('dipToColorDissolve', 'Dip to Color', 'dissolve', 'PaintBucket', 'Fade through a solid color', {
    parameters: [
      {
        key: 'color',
        label: 'Color',
        type: 'color',
        defaultValue: '#000000',
        description: 'The color between the two clips',
      },
    ],
  }),
  define(
    'nonAdditiveDissolve',
    'Non-Additive Dissolve',
    'dissolve',
    'Contrast',
    'The brighter parts of each clip show first and last',
  ),
  define('smoothCut', 'Smooth Cut', 'dissolve', 'Waves', 'Hide a jump cut in a short liquid blend', {
    defaultDuration: 12,
    parameters: [number('strength', 'Strength', 0.9, 0, 2, 0.05, 'How much the picture flows')],
  }),
  define(
    'morph',
    'Morph',
    'dissolve',
    'Spline',
    'Follow the motion of the picture from one clip to the next',
    {
      defaultDuration: 12,
    },
  ),
  define('sparkles', 'Sparkles', 'custom', 'Sparkles', 'Burn the clip away in drifting sparks', {
    parameters: [
      number('sparkleScale', 'Size', 1, 0.25, 3, 0.05, 'Size of the sparks'),
      number('intensity', 'Intensity', 1, 0, 3, 0.05, 'Brightness of the sparks'),
      number('density', 'Density', 1, 0, 3, 0.05, 'Number of sparks'),
      number('glow', 'Glow', 1, 0, 3, 0.05, 'Warm light around the sparks'),
    ],
  }),
  define('glitch', 'Glitch', 'custom', 'Zap', 'Break the picture up like a bad signal', {
    defaultDuration: 15,
    parameters: [
      number('intensity', 'Intensity', 1, 0, 2, 0.05, 'How far the picture breaks up'),
      number('blockSize', 'Block Size', 30, 4, 200, 1, 'Height of the torn blocks', 'px'),
      number('rgbSplit', 'RGB Split', 1, 0, 4, 0.05, 'Distance between the color channels'),
    ],
  }),
  define('pixelate', 'Pixelate', 'custom', 'Grid3x3', 'Turn into large pixels and back', {
    parameters: [number('maxBlockSize', 'Block Size', 48, 2, 400, 1, 'Largest size of a pixel', 'px')],
  }),
  define('chromatic', 'Chromatic', 'custom', 'Rainbow', 'Wipe with fringes of color', {
    directions: DIRECTIONS,
    parameters: [
      number('spread', 'Spread', 1.5, 0, 6, 0.1, 'Distance between the color channels'),
      number('intensity', 'Intensity', 1, 0, 2, 0.05, 'Strength of the fringes'),
    ],
  }),
  define('radialBlur', 'Radial Blur', 'custom', 'Orbit', 'Rush and spin through the center', {
    parameters: [
      number('blurStrength', 'Blur', 1, 0, 4, 0.05, 'Length of the rush'),
      number('spin', 'Spin', 0.3, -3, 3, 0.05, 'How much the blur turns'),
      number('samples', 'Samples', 12, 2, 48, 1, 'Smoothness of the blur'),
    ],
  }),
  define('fade', 'Fade', 'basic', 'Blend', 'Fade over while the next clip settles into place'),
  define('wipe', 'Wipe', 'wipe', 'PanelLeft', 'Uncover the next clip behind a straight edge', {
    directions: DIRECTIONS,
  }),
  define('slide', 'Slide', 'slide', 'MoveRight', 'Push this clip out with the next one', {
    directions: DIRECTIONS,
    overshoot: true,
  }),
  define('flip', 'Flip', 'custom', 'FlipHorizontal', 'Squeeze this clip shut and open the next one', {
    directions: DIRECTIONS,
  }),
  define('clockWipe', 'Clock Wipe', 'mask', 'Clock', 'Sweep around the center like the hand of a clock', {
    parameters: [number('edgeSoftness', 'Softness', 8, 0, 90, 1, 'Softness of the edge', '°')],
  }),
  define('iris', 'Iris', 'iris', 'Circle', 'Open a circle onto the next clip', {
    parameters: [number('edgeSoftness', 'Softness', 6, 0, 400, 1, 'Softness of the edge', 'px')],
  }),
  define('liquidDistort', 'Liquid Distort', 'custom', 'Droplets', 'Wash the next clip in with a wave', {
    directions: DIRECTIONS,
    parameters: [
      number('intensity', 'Intensity', 1, 0, 3, 0.05, 'How far the wave bends the picture'),
      number('scale', 'Scale', 4.5, 0.5, 12, 0.1, 'Fineness of the waves'),
      number('turbulence', 'Turbulence', 1, 0, 3, 0.05, 'Unrest of the water'),
      number('edgeSoftness', 'Softness', 0.18, 0.01, 0.6, 0.01, 'Width of the front'),
      number('chroma', 'Color Split', 0.75, 0, 3, 0.05, 'Fringes of color in the wave'),
      number('swirl', 'Swirl', 0.8, -3, 3, 0.05, 'Turn around the center'),
      number('shine', 'Shine', 1, 0, 3, 0.05, 'Light on the front'),
    ],
  }),
  define('lensWarpZoom', 'Lens Warp Zoom', 'custom', 'Aperture', 'Punch through a bulging lens', {
    parameters: [
      number('zoomStrength', 'Zoom', 1, 0, 3, 0.05, 'How far the camera moves'),
      number('warpStrength', 'Warp', 0.75, 0, 3, 0.05, 'Bulge of the lens'),
      number('blurStrength', 'Blur', 1, 0, 3, 0.05, 'Blur of the motion'),
      number('chroma', 'Color Split', 0.65, 0, 3, 0.05, 'Fringes of color'),
      number('vignette', 'Vignette', 0.7, 0, 2, 0.05, 'Darkness of the corners'),
      number('centerX', 'Center X', 0.5, 0, 1, 0.01, 'Center across the frame'),
      number('centerY', 'Center Y', 0.5, 0, 1, 0.01, 'Center down the frame'),
      number('glow', 'Glow', 1, 0, 3, 0.05, 'Ring of light'),
    ],
  }),
  define('lightLeakBurn', 'Light Leak Burn', 'custom', 'Flame', 'Burn over in a sweep of warm light', {
    directions: DIRECTIONS,
    parameters: [
      number('intensity', 'Intensity', 1.25, 0, 3, 0.05, 'Brightness of the light'),
      number('spread', 'Spread', 1, 0, 3, 0.05, 'Raggedness of the light'),
      number('warmth', 'Warmth', 0.75, 0, 1, 0.05, 'From pale yellow to orange'),
      number('burn', 'Burn', 1.1, 0, 3, 0.05, 'White heat of the front'),
      number('edgeSoftness', 'Softness', 0.16, 0.01, 0.6, 0.01, 'Width of the front'),
      number('grain', 'Grain', 0.5, 0, 2, 0.05, 'Film grain'),
    ],
  }),
  define('filmGateSlip', 'Film Gate Slip', 'custom', 'Film', 'Slip like film in a worn projector', {
    defaultDuration: 20,
    parameters: [
      number('slip', 'Slip', 1, 0, 3, 0.05, 'How far the film slips'),
      number('shake', 'Shake', 1, 0, 3, 0.05, 'Jitter of the frame'),
      number('exposure', 'Flicker', 0.85, 0, 3, 0.05, 'Flicker of the lamp'),
      number('gateWidth', 'Gate Width', 0.075, 0, 0.3, 0.005, 'Height of the lit edges'),
      number('grain', 'Grain', 0.6, 0, 2, 0.05, 'Film grain'),
      number('chroma', 'Color Split', 0.55, 0, 3, 0.05, 'Fringes of color'),
      number('roll', 'Roll', 0.75, 0, 3, 0.05, 'Sway of the frame'),
    ],
  }),
  define('cover', 'Cover', 'slide', 'Layers', 'Slide the next clip in over this one', {
    directions: DIRECTIONS,
  }),
  define('cardFlip', 'Card Flip', 'custom', 'RotateCw', 'Turn the frame over like a card, in perspective', {
    directions: DIRECTIONS,
  }),
  define('blinds', 'Blinds', 'custom', 'AlignJustify', 'Turn the picture over in slats, one after another', {
    directions: DIRECTIONS,
    parameters: [
      number('slats', 'Slats', 8, 1, 40, 1, 'Number of slats'),
      number('stagger', 'Stagger', 0.4, 0, 1, 0.05, 'How much later each slat turns'),
    ],
  }),
  define('staggeredBlocks', 'Staggered Blocks', 'wipe', 'LayoutGrid', 'Open the next clip block by block', {
    directions: DIRECTIONS,
    parameters: [
      number('columns', 'Columns', 10, 1, 60, 1, 'Blocks across the frame'),
      number('stagger', 'Stagger', 0.6, 0, 1, 0.05, 'How much later each block opens'),
    ],
  }),
  define('gridDissolve', 'Grid Dissolve', 'dissolve', 'Grid2x2', 'Fade over square by square', {
    parameters: [
      number('columns', 'Columns', 16, 1, 120, 1, 'Squares across the frame'),
      number('softness', 'Softness', 0.35, 0, 1, 0.05, 'How slowly each square fades'),
    ],
  }),
  define(
    'gravityDrop',
    'Gravity Drop',
    'custom',
    'ArrowDownToLine',
    'Break into tiles that fall out of the frame',
    {
      parameters: [number('columns', 'Columns', 12, 1, 40, 1, 'Tiles across the frame')],
    },
  ),
  define('pageBurn', 'Page Burn', 'custom', 'FlameKindling', 'Burn away like a sheet of paper', {
    directions: DIRECTIONS,
  }),
  define('zoomThrough', 'Zoom Through', 'motion', 'ZoomIn', 'Fly through this clip into the next', {
    defaultDuration: 20,
    parameters: [
      number('zoom', 'Zoom', 3, 1, 12, 0.1, 'Magnification at the crossing', '×'),
      number('blur', 'Blur', 0.6, 0, 1, 0.05, 'Blur of the motion'),
    ],
  }),
  define('bandWipe', 'Band Wipe', 'wipe', 'Rows3', 'Uncover the next clip in bands from both sides'),
  define(
    'venetianBlindWipe',
    'Venetian Blind Wipe',
    'wipe',
    'AlignJustify',
    'Open flat slats onto the next clip',
  ),
  define('centerWipe', 'Center Wipe', 'wipe', 'UnfoldHorizontal', 'Open from the center to both sides'),
  define('edgeWipe', 'Edge Wipe', 'wipe', 'PanelTop', 'Draw the clip out over one edge', {
    directions: ['from-top', 'from-bottom', 'from-left', 'from-right'],
  }),
  define('radialWipe', 'Radial Wipe', 'wipe', 'Radar', 'Sweep around a corner like a windscreen wiper'),
  define('spiralWipe', 'Spiral Wipe', 'wipe', 'Tornado', 'Uncover the next clip along a spiral'),
  define('xWipe', 'X Wipe', 'wipe', 'X', 'Open along both diagonals'),
  defineIris('irisArrow', 'Iris Arrow', 'Open an arrow onto the next clip', 'Navigation'),
  defineIris('irisCross', 'Iris Cross', 'Open a cross onto the next clip', 'Plus'),
  defineIris('irisDiamond', 'Iris Diamond', 'Open a diamond onto the next clip', 'Diamond'),
  defineIris('irisHexagon', 'Iris Hexagon', 'Open a hexagon onto the next clip', 'Hexagon'),
  defineIris('irisPentagon', 'Iris Pentagon', 'Open a pentagon onto the next clip', 'Pentagon'),
  defineIris('irisSquare', 'Iris Square', 'Open a square onto the next clip', 'Square'),
  defineIris('irisTriangle', 'Iris Triangle', 'Open a triangle onto the next clip', 'Triangle'),
  defineIris('irisOval', 'Iris Oval', 'Open an oval onto the next clip', 'Circle'),
  defineIris('irisEye', 'Iris Eye', 'Open an eye onto the next clip', 'Eye'),
  define(
    'shapeTriangleLeft',
    'Triangle Left',
    'mask',
    'Triangle',
    'Uncover the next clip from the top left corner',
  ),
  define(
    'shapeTriangleRight',
    'Triangle Right',
    'mask',
    'Triangle',
    'Uncover the next clip from the top right corner',
  ),
  define('shapeHeart', 'Heart', 'mask', 'Heart', 'Open a heart onto the next clip'),
  define(
    'composition',
    'Composition',
    'custom',
    'Clapperboard',
    'Play a composition of the project across the cut',
  ),
  define('shader', 'Shader', 'shaders', 'Braces', 'Draw the transition with a shader of the project'),
]

/**
 * Ids have to be unique: of two entries with the same id the map keeps the later one, while the
 * list still holds both. The map is filled here once, so a definition added to the list afterwards
 * would not be found by id.
 */
const definitionById = new Map(transitionDefinitions.map((definition) => [definition.id, definition]))

/**
 * Matches the `presentation` of a transition with the id, not the label: `fade` finds an entry,
 * `Fade` does not. An unknown name gives undefined, which callers have to handle.
 */
export function transitionDefinition(presentation: string): TransitionDefinition | undefined {
  return definitionById.get(presentation)
}

/**
 * Fills in what most entries have in common, so that the list states only what differs. Of the
 * five texts in a row the compiler can tell only the category from the rest; an icon and a
 * description that changed places would pass unnoticed. `more` admits four fields, and the
 * shortest and longest duration are not among them.
 */
function define(
  id: string,
  label: string,
  category: TransitionDefinition['category'],
  icon: string,
  description: string,
  more: Partial<
    Pick<TransitionDefinition, 'directions' | 'defaultDuration' | 'overshoot' | 'parameters'>
  > = {},
): TransitionDefinition {
  // `hasDirection` follows from whether `directions` was given at all, so an empty list would
  // count as having one. `more` is spread last and so wins: Glitch passes 15 and gets that instead
  // of 30. A field passed as undefined would also replace its default. Nothing checks that a
  // default duration lies between the limits; the 12, 15, 20 and 30 in use do lie within 4 and
  // 150.
  return {
    id,
    label,
    description,
    category,
    icon,
    hasDirection: more.directions !== undefined,
    supportedTimings: TIMINGS,
    defaultDuration: 30,
    minDuration: 4,
    maxDuration: 150,
    ...more,
  }
}

/**
 * For the irises that open in a shape: they share one setting and narrower limits. The description
 * comes before the icon here, the other way round than in `define`, so take care when moving an
 * entry from one to the other. The round `iris` is made with `define` itself and therefore has a
 * softness instead of the dimming, and the wider limits.
 */
function defineIris(id: string, label: string, description: string, icon: string): TransitionDefinition {
  // The two durations must follow the spread, or the 4 and 150 from `define` would win over them.
  // The default of 30 is kept and lies within 10 and 90. The settings are built anew on each call,
  // so no two irises share a parameter record.
  return {
    ...define(id, label, 'iris', icon, description, {
      parameters: [
        number('outgoingDim', 'Dim', 0.06, 0, 0.12, 0.005, 'Outgoing clip dim amount during the reveal'),
      ],
    }),
    minDuration: 10,
    maxDuration: 90,
  }
}

/**
 * The default comes before the range: 30, 4, 200, 1 for Block Size means 30 at first, from 4 to
 * 200 in steps of 1. Nothing checks that the default lies in the range or that the limits are in
 * order. The function's name doesn't get in the way of the type `number` in its own signature,
 * since types and values have separate names.
 */
function number(
  key: string,
  label: string,
  defaultValue: number,
  min: number,
  max: number,
  step: number,
  description: string,
  unit?: string,
): TransitionParameter {
  // Without a unit, or with an empty one, the key is left out altogether rather than set to
  // undefined, so a test for the key's presence works. The type is fixed, which is why the color
  // of Dip to Color is written out by hand in the list.
  return { key, label, type: 'number', defaultValue, min, max, step, description, ...(unit && { unit }) }
}
