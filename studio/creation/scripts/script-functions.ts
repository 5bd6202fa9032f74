/** What a function of scene scripts takes, and what it does, as the guide and its refusals tell it. */
export interface ScriptFunction {
  /**
   * The arguments in the order they are passed, in words for a reader. Where a function has
   * options they stand last, as in `node, target, options`; an entry that doesn't name them, such
   * as `region`, takes none.
   */
  takes: string
  /**
   * A fragment in lower case without a full stop, which reads on after the function's name.
   * Backticks mark what is typed literally.
   */
  does: string
  /** Options that the function reads itself; without them, the plan judges all options. */
  options?: readonly string[]
}

/**
 * Shared by `button` and `input`, so both tell the same options. It begins with "with" because
 * each of them puts it after a comma.
 */
const withText = 'with `color`, `fontSize` and `fontWeight` for its words, and the options of `group`'

/**
 * Keyed by the name a script calls. The keys are typed as plain strings, so TypeScript won't
 * notice a misspelt one, and a lookup by a name from outside has to allow for inherited members
 * such as `toString`. Entries lean on each other: `counter` points to the options of `text`,
 * `beats` to those of `precomp`, `card` to those of `group`. An option that is renamed must
 * therefore be changed in each text that tells of it. Where `options` is listed, it repeats names
 * given in `does`, and the two have to stay in step. For `beats` it covers the second argument,
 * not the fields of a single beat.
 */
export const SCRIPT_BUILDERS: Readonly<Record<string, ScriptFunction>> = {
  text: { takes: 'content, options', does: 'words' },
  counter: {
    takes: 'value, options',
    does: 'a number for `anim.count`, with `decimals`, `prefix`, `suffix`, `grouping`, `numberStyle` and the options of `text`',
  },
  rect: { takes: 'options', does: 'a rectangle: a `shape`' },
  ellipse: { takes: 'options', does: 'an ellipse: a `shape`' },
  shape: { takes: 'shape, options', does: 'another shape, such as `star`' },
  path: { takes: 'points, options', does: 'a `shape` through points from 0 to 1 in its box' },
  line: { takes: '[x, y], [x, y], options', does: 'a `shape` between two points, counted from the centre' },
  svg: { takes: 'source, options', does: 'a drawing from the text of its file, as a group of shapes' },
  logo3d: { takes: 'source, options', does: 'the same in solids' },
  group: { takes: 'children, options', does: 'a box around nodes' },
  row: { takes: 'children, options', does: 'a `group` side by side' },
  column: { takes: 'children, options', does: 'a `group` from top to bottom' },
  grid: { takes: 'children, options', does: 'a `group` in `columns`' },
  stack: { takes: 'children, options', does: 'a `group` one upon the other' },
  button: { takes: 'label, options', does: `a button, ${withText}` },
  input: { takes: 'placeholder, options', does: `a field, ${withText}` },
  card: { takes: 'options', does: 'a card with `title` and `body`, in `color`, and the options of `group`' },
  cursor: { takes: 'options', does: 'a pointer for `anim.click`: a `shape`' },
  image: { takes: 'asset, options', does: 'a picture of the library, by its ID' },
  video: { takes: 'asset, options', does: 'a video of the library' },
  plate: {
    takes: 'asset, options',
    does: 'a picture, or with `kind: "video"` a video, that fills the frame',
  },
  reference: { takes: 'asset, options', does: 'a picture to work by, which is not exported' },
  region: {
    takes: 'node, [x, y, width, height]',
    does: 'a part of a picture, in its own px, for `over` and `anim`',
  },
  model: { takes: 'asset, options', does: 'a 3D model of the library' },
  primitive: { takes: 'shape, options', does: 'a solid, such as `box`' },
  camera: { takes: 'options', does: 'a camera for 3D layers' },
  light: { takes: 'options', does: 'a light; `lightType` says which' },
  scene3d: { takes: 'options', does: 'how the 3D layers are drawn' },
  precomp: {
    takes: 'children, options',
    does: 'nodes in a composition of their own, with its `cameras` and `lights`',
  },
  beats: {
    takes: 'beats, options',
    does: 'scenes one after another, from `{id, duration, build, transition, ambient}` and the options of `precomp`; options are `transition`, `at` and `ambient`',
    options: ['transition', 'at', 'ambient'],
  },
  param: {
    takes: 'id, value, options',
    does: 'the value of a setting, with `label`, `min`, `max`, `step`, `kind` and `options`',
    options: ['label', 'min', 'max', 'step', 'kind', 'options'],
  },
  shader: { takes: 'options', does: 'a shader for `effects`; see `quobrix docs shaders`' },
  edit: { takes: 'id, options', does: 'changes properties of a layer that was there before' },
}

/**
 * The functions under `anim`, in the same form as the builders but in a table of their own,
 * because names may recur: `text` makes words there and changes them here. No entry lists
 * `options`, so judging them is left to the plan. Some work in pairs with a builder: `count` needs
 * a `counter`, `click` moves a `cursor`. `stagger` takes the name of another entry as its recipe.
 * The keys `keyframes` and `expression` are also the recipe names that `sceneEndFrame` and
 * `collectScriptExpressions` test for, so renaming one here alone would part the guide from the
 * code.
 */
export const ANIM_FUNCTIONS: Readonly<Record<string, ScriptFunction>> = {
  fadeIn: { takes: 'node, options', does: 'fades in' },
  fadeOut: { takes: 'node, options', does: 'fades out, at the end unless `at` says when' },
  slideIn: { takes: 'node, options', does: 'comes in from a side' },
  slideOut: { takes: 'node, options', does: 'leaves to a side' },
  pop: { takes: 'node, options', does: 'springs up' },
  drawOn: { takes: 'node, options', does: 'draws the stroke of a shape' },
  typewriter: { takes: 'node, options', does: 'types the words of a text' },
  highlight: { takes: 'node, options', does: 'marks a node, or its part `rect`' },
  underline: { takes: 'node, options', does: 'underlines it' },
  zoom: { takes: 'node, options', does: 'goes to a size, onto a part of a picture with `rect`' },
  turntable: { takes: 'node, options', does: 'turns on' },
  click: { takes: 'node, target, options', does: 'moves a cursor to the target, which it clicks at `at`' },
  callout: { takes: 'node, target, options', does: 'draws a line from a label to the target' },
  fontAxis: { takes: 'node, axis, options', does: 'moves an axis of the typeface, such as `wght`' },
  color: {
    takes: 'node, property, options',
    does: 'changes a colour: `fillColor` of a shape, `textColor` of a text',
  },
  keyframes: {
    takes: 'node, property, keys, options',
    does: 'sets keys `{at, value, easing}` on a property of `quobrix engine docs properties`, or on `position` or `scale`',
  },
  expression: { takes: 'node, property, source, options', does: 'see `quobrix docs motion`' },
  behaviour: { takes: 'node, behaviour', does: 'such as `{type: "wiggle", targetProperty: "rotation"}`' },
  count: { takes: 'node, options', does: 'counts a `counter` on to `to`' },
  along: { takes: 'node, options', does: 'moves along `path`, or the words of a text along its own path' },
  text: { takes: 'node, texts, options', does: 'shows other words, one after another' },
  preset: { takes: 'node, preset, options', does: 'a ready look, such as `text:slam` or `motion:pan-left`' },
  accent: { takes: 'node, accent, options', does: 'a short move while the layer rests' },
  stagger: {
    takes: 'nodes, recipe, options',
    does: 'runs one of these by its name on each node, `each` seconds apart',
  },
  cameraFlight: { takes: 'node, options', does: 'flies a camera on' },
  orbit: { takes: 'node, options', does: 'takes a camera around what it aims at' },
  rackFocus: { takes: 'node, options', does: 'focuses on another distance, or on `toNode`' },
  dollyZoom: { takes: 'node, options', does: 'changes the lens while the subject keeps its size' },
}
