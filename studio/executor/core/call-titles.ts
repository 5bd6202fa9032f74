/*
 * Works out how a call of the agent is named for the person. callTitle prefers the agent's own
 * summary and otherwise picks a translation key, while operationLines gives one line per
 * operation. Both read the operations through operationsOf and look up their keys through nameKey,
 * which falls back from the table below to the name of the tool. The plain message goes along with
 * a key, so there is a text beside the translation.
 */
import { COMMAND_ROWS } from '@quobrix/agent-core/commands/command-rows'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { getCapabilityInfo, type ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { accessLine, toolNameKey } from '@/base/run-texts'
import { toldText } from '@/base/text-error'
import type { NameKey } from '@/base/translate'

/**
 * The type names of a tool's operations as a union: operations of type add and move give 'add' |
 * 'move'. A tool without a list of operations gives never, which leaves its entry in the table
 * without possible keys.
 */
type OperationOf<Tool extends ToolName> =
  ToolArgs<Tool> extends { operations: readonly (infer Operation)[] }
    ? Operation extends { type: infer Type extends string }
      ? Type
      : never
    : never

/** Operations by the names that the same steps of a person have; one without is called as its tool. */
const OPERATION_NAMES: {
  /**
   * Both levels are optional, so a new tool or operation compiles without a name here and is
   * called as its tool. A misspelt tool, operation or translation key does not compile.
   */
  readonly [Tool in ToolName]?: { readonly [Type in OperationOf<Tool>]?: NameKey }
} = {
  edit_timeline: {
    add_title: 'editor.emptyProject.addText',
    add_transition: 'history.ADD_TRANSITION',
    create_compound_clip: 'history.CREATE_COMPOUND_CLIP',
    create_sequence: 'history.CREATE_SEQUENCE',
    delete_clips: 'history.REMOVE_ITEMS',
    delete_sequence: 'history.DELETE_COMPOSITION',
    dissolve_compound_clip: 'history.DISSOLVE_COMPOUND_CLIP',
    group_clips: 'history.GROUP_IN_BOX',
    move_clip: 'history.MOVE_ITEM',
    rename_sequence: 'timeline.sequences.rename',
    replace_media: 'history.REPLACE_MEDIA',
    set_canvas: 'history.UPDATE_PROJECT_METADATA',
    set_caption_style: 'history.STYLE_CAPTIONS',
    set_caption_text: 'history.EDIT_CAPTIONS',
    set_captions_enabled: 'history.EDIT_CAPTIONS',
    set_constraints: 'history.SET_CONSTRAINTS',
    set_frame_blending: 'history.SET_PROPERTY',
    set_group_style: 'history.STYLE_GROUP',
    set_html_paint: 'history.SET_HTML_PAINT',
    set_layer_switches: 'history.SET_LAYER_SWITCHES',
    set_masks: 'history.SET_MASKS',
    set_parent: 'history.SET_TRANSFORM_PARENT',
    set_rig: 'editor.rig.title',
    set_speed: 'history.SET_SPEED',
    set_speed_ramp: 'history.SET_SPEED',
    set_text_changes: 'editor.textChanges.title',
    set_time_remap: 'editor.inspector.timeRemap',
    set_track_matte: 'history.SET_TRACK_MATTE',
    set_transform: 'history.SET_PROPERTY',
    set_volume: 'editor.inspector.volume',
    split_clip: 'history.SPLIT_ITEM',
    trim_clip: 'history.TRIM_ITEM',
    ungroup: 'history.UNGROUP',
    update_text: 'editor.textSection.text',
  },
  finish_timeline: {
    add_adjustment_layer: 'editor.addLayer.title',
    add_audio_effect: 'history.SET_AUDIO_EFFECTS',
    add_effect: 'history.ADD_EFFECT',
    add_shape: 'editor.shapeOperators.addShape',
    apply_look: 'history.ADD_EFFECT',
    bake_behaviours: 'history.BAKE_MOTION_TO_KEYFRAMES',
    bake_expression: 'history.BAKE_PROPERTY_EXPRESSION',
    caption_edit: 'history.EDIT_CAPTIONS',
    keyframe_assist: 'history.KEYFRAME_ASSIST',
    layout: 'editor.inspector.arrange.label',
    paint_liquify: 'history.UPDATE_EFFECT',
    remove_audio_effect: 'history.SET_AUDIO_EFFECTS',
    remove_effect: 'history.REMOVE_EFFECT',
    remove_keyframes: 'history.REMOVE_KEYFRAMES',
    remove_transition: 'history.REMOVE_TRANSITIONS',
    set_audio: 'editor.inspector.sound',
    set_behaviours: 'history.SET_BEHAVIOURS',
    set_blend_mode: 'editor.layerStyles.blend',
    set_crop: 'keyframes.groups.crop',
    set_ducking: 'editor.inspector.volume',
    set_expression: 'history.SET_PROPERTY_EXPRESSION',
    set_keyframes: 'history.UPDATE_KEYFRAMES',
    set_layer_styles: 'history.SET_LAYER_STYLE',
    set_property_link: 'history.SET_DIRECT_PROPERTY_LINK',
    set_puppet: 'editor.puppet.title',
    set_text_animators: 'history.SET_TEXT_ANIMATORS',
    set_text_motion: 'history.APPLY_TEXT_MOTION',
    set_text_preset: 'history.APPLY_TEXT_STYLE',
    set_text_style: 'history.APPLY_TEXT_STYLE',
    style_caption_words: 'history.STYLE_CAPTION_WORDS',
    style_shape: 'history.SET_SHAPE_PROPERTY',
    style_text: 'history.APPLY_TEXT_STYLE',
    update_audio_effect: 'history.SET_AUDIO_EFFECTS',
    update_effect: 'history.UPDATE_EFFECT',
    update_transition: 'history.UPDATE_TRANSITION',
  },
  edit_3d: {
    add_camera: 'history.ADD_CAMERA',
    add_light: 'history.ADD_LIGHT',
    add_model: 'history.ADD_MODEL',
    add_orbit_null: 'history.ADD_ORBIT_NULL',
    add_primitive: 'history.ADD_PRIMITIVE',
    frame_camera: 'history.FRAME_CAMERA',
    set_camera: 'history.SET_CAMERA',
    set_geometry: 'history.SET_GEOMETRY',
    set_light: 'history.SET_LIGHT',
    set_material: 'history.SET_MATERIAL',
    set_model: 'history.SET_MODEL',
    set_scene: 'history.SET_COMPOSITION_SCENE_3D',
  },
  edit_shader: {
    add_layer: 'history.ADD_SHADER_LAYER',
    apply: 'history.APPLY_SHADER',
    create: 'history.CREATE_SHADER_EFFECT',
    duplicate: 'history.DUPLICATE_SHADER',
    import: 'history.REGISTER_SHADER',
    remove: 'history.REMOVE_SHADER',
    set_transition: 'history.SET_TRANSITION_SHADER',
    set_values: 'history.SET_SHADER_VALUES',
    update: 'history.UPDATE_SHADER',
  },
  apply_presets: {
    apply_transition_preset: 'history.APPLY_TRANSITION_PRESET',
    remove_preset: 'history.REMOVE_PRESETS',
  },
  organize_assets: {
    delete_blueprint: 'agentFacts.deleteBlueprint',
    mark_build: 'history.EDIT_PLAN',
    propose_plan: 'history.EDIT_PLAN',
    remember_series: 'agentFacts.addRule',
    revise_script: 'history.EDIT_PLAN',
    save_blueprint: 'agentFacts.saveBlueprint',
    save_series: 'agentFacts.saveSeries',
    write_script: 'history.EDIT_PLAN',
  },
  edit_tracks: {
    add: 'history.ADD_TRACK',
    group: 'history.GROUP_TRACKS',
    remove_empty: 'history.REMOVE_TRACK',
    reorder: 'history.MOVE_TRACK',
    ungroup: 'history.UNGROUP_TRACKS',
    update: 'history.UPDATE_TRACK',
  },
  edit_markers: {
    add: 'hotkeys.commands.ADD_MARKER',
    clear_range: 'history.CLEAR_IN_OUT_POINTS',
    move: 'history.MOVE_MARKER',
    remove: 'hotkeys.commands.REMOVE_MARKER',
    trigger: 'history.ATTACH_MARKER_TRIGGER',
    untrigger: 'history.REMOVE_MARKER_TRIGGER',
    update: 'history.UPDATE_MARKER',
  },
  edit_motion_tracks: {
    apply: 'history.FOLLOW_TRACK',
    bake: 'history.BAKE_MOTION_TO_KEYFRAMES',
    blur_faces: 'history.BLUR_FACES',
    remove: 'history.REMOVE_MOTION_TRACK',
  },
  edit_stabilization: { remove: 'history.UPDATE_ITEM' },
  edit_camera_track: {
    camera: 'history.APPLY_CAMERA_SOLVE',
    remove: 'history.UPDATE_ITEM',
    text: 'history.PLACE_TEXT_ON_GROUND',
  },
  edit_footage: {
    erase_object: 'history.ERASE_OBJECT',
    follow_cursor: 'history.ZOOM_ON_CURSOR',
    reframe: 'history.REFRAME_CLIP',
    reframe_timeline: 'history.REFRAME_CLIP',
    remove: 'history.UPDATE_ITEM',
    remove_depth: 'history.UPDATE_ITEM',
  },
}

/**
 * What is read from an operation, whatever its tool. The words are unknown because operations use
 * these fields differently, so they need a check before they are printed.
 */
interface Operation {
  type: string
  text?: unknown
  name?: unknown
  label?: unknown
  title?: unknown
}

/** What the agent says that a call does, else the name of its tool or of its only operation. */
export function callTitle(call: Pick<CapabilityCall, 'tool' | 'args'>): Reason {
  const { tool, args } = call
  const { title } = getCapabilityInfo(tool)
  // Kept as it came, because the test for filled-in text compares the exact string; the shortened
  // form below is for display.
  const { summary } = args
  // Trimming comes first, or a space at the end would hide the full stop. One stop is removed, so
  // "Cut the intro. " becomes "Cut the intro". A missing summary gives an empty string, which
  // counts as nothing told.
  const told = typeof summary === 'string' ? summary.trim().replace(/\.$/, '') : ''
  if (tool === 'request_agent_access') {
    // Handled before the other tools, so this call keeps its summary as the message and still gets
    // a key. If the line needs values, its key could not be filled in later, and the name of the
    // tool is used.
    const { key, values } = accessLine(told)
    // Steps keep no values with their titles.
    return { message: told, key: values ? toolNameKey(tool) : key }
  }
  // Commands fill in what they say of themselves.
  const isFilledIn =
    summary === title || COMMAND_ROWS.some((row) => row.tool === tool && row.summary === summary)
  // No key here: the agent's own words must not be replaced by a translated name.
  if (told && !isFilledIn) return { message: told }
  // A lone operation gives its name to the call: one split_clip in edit_timeline yields
  // 'history.SPLIT_ITEM'. With split_clip and trim_clip together, or with no operations, the key
  // is that of the tool. The message is the filled-in summary if there is one, else the title.
  const [operation, ...more] = operationsOf(args)
  return { message: told || title, key: more.length > 0 ? toolNameKey(tool) : nameKey(tool, operation) }
}

/** A line for each operation, with the words that it writes; none for tools that do one thing. */
export function operationLines({ tool, args }: Pick<CapabilityCall, 'tool' | 'args'>): string[] {
  return operationsOf(args).map((operation) => {
    // An operation without a name of its own shows the name of its tool, with the tool's title as
    // the message.
    const name = toldText({ message: getCapabilityInfo(tool).title, key: nameKey(tool, operation) })
    // The first field that is neither null nor undefined wins, even if it is empty: an operation
    // with text '' and name 'Intro' gives the bare name without words.
    const words = operation.text ?? operation.name ?? operation.label ?? operation.title
    // Words that are not a string, such as a list or a record, are left out rather than printed as
    // "[object Object]".
    return typeof words === 'string' && words ? `${name}: ${words}` : name
  })
}

/**
 * Tools that do one thing have no operations, and the arguments are not typed per tool here.
 * Anything but an array counts as no operations, so callers can destructure or map the result
 * without a check.
 */
function operationsOf({ operations }: CapabilityCall['args']): Operation[] {
  return Array.isArray(operations) ? operations : []
}

function nameKey(tool: ToolName, operation: Operation | undefined): string {
  // Widened to plain string keys, because the type of an operation in a call is just a string.
  // Tools missing from the table get an empty record.
  const names: Readonly<Record<string, NameKey | undefined>> = OPERATION_NAMES[tool] ?? {}
  // Falls back to the tool both when there is no operation and when its type is not listed, as
  // with any type but remove in edit_stabilization.
  return (operation && names[operation.type]) ?? toolNameKey(tool)
}
