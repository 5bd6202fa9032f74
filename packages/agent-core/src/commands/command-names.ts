/*
 * Holds the words that people type for the agent's tools as plain tables, and does no lookup or
 * call itself. One table names whole tools, another names the single operations of tools that take
 * a list, and others reach a tool through one of its fields, with preset arguments or by a second
 * name. The same tool may stand in several tables, as read_project does under "project info" and
 * "plan read". The tables are built when the module loads, and the summary of "render" is put
 * together then from the export formats. A last map describes first words that commands share.
 */
import { AGENT_FORMATS, EXPORT_FORMATS } from '../export-formats'
import type { ToolName } from '../tools/names'
import { inWords } from '../wording/describe-schema'

/** The words of a command and one line that says what it does. */
type CommandRow = readonly [name: string, summary: string]

/** Without a line of its own, a command takes the first sentence of its tool's description. */
type ToolRow = CommandRow | readonly [name: string]

/**
 * The keys are checked against ToolName, so a misspelled tool fails to compile, but Partial lets a
 * tool be left out without an error. A key can hold one row, so further commands for the same tool
 * live in the other tables. One name may begin with another: "audio sfx" and "audio sfx make"
 * belong to different tools. The catalogue looks for the longest name that the words begin with,
 * so "audio sfx make" reaches generate_sfx and not import_sfx. Renaming the longer command would
 * let its old words fall through to the shorter one.
 */
export const TOOL_COMMANDS: Readonly<Partial<Record<ToolName, ToolRow>>> = {
  read_project: [
    'project info',
    'The open project: canvas, frame rate, revision, tracks, clips and playhead.',
  ],
  read_project_snapshot: [
    'project read',
    'Every layer as one line: ID, track, timing, place, size and flags. --at-frame lists what shows there.',
  ],
  list_compositions: ['project compositions', 'The compound clips, with their size, length and contents.'],
  save_project: ['project save'],
  export_project_bundle: [
    'project bundle',
    'Save the whole project with its media as one file, to keep or to share.',
  ],
  select_clips: ['project select', 'Select clips in the editor.'],
  seek_to: ['project seek', 'Move the playhead to a frame.'],
  read_pointed_targets: [
    'context targets',
    'What the person pointed at (this, these, here): clips, parts, a canvas box, a phrase or a span, with IDs and frames.',
  ],
  list_assets: ['media list', 'The files in the media library, with their IDs.'],
  inspect_assets: ['media inspect', 'Length, size, frame rate, codecs and use of library files.'],
  import_assets: [
    'media import',
    'Bring files from the project folder (e.g. authoring/…) into the media library.',
  ],
  import_fonts: ['media fonts', 'Add font files (TTF, OTF, WOFF, WOFF2) as families for text.'],
  import_folder: ['media import-folder', 'Let the person pick a folder and import the media in it.'],
  relink_asset: ['media relink', 'Reconnect a missing file: the person picks where it is now.'],
  analyze_media: [
    'media analyze',
    'Index the pictures of videos on this device, so that media search finds what they show.',
  ],
  read_media_observations: ['media observations', 'What is seen and said in a library file, with its times.'],
  search_media_observations: [
    'media search',
    'Find a moment in the footage by what it shows, what is said or the name of the file.',
  ],
  read_asset_organization: ['media folders', 'The folders and tags of the media library.'],
  read_source_frame: ['media frame', "An image of a source asset's frame at a time in seconds."],
  search_stock: ['stock search', 'Search Pexels stock video or images.'],
  import_stock: ['stock import', 'Download a video or image that stock search found into the library.'],
  list_clips: ['clip list', 'The clips on the timeline, with their IDs, timing and volume.'],
  inspect_clips: ['clip inspect'],
  insert_media: ['clip insert', 'Place an asset on a track at a frame (insert or overwrite).'],
  assemble_ranges: [
    'clip assemble',
    'Lay source ranges (or spoken lines) end to end on a track: a rough cut.',
  ],
  duplicate_clips: [
    'clip duplicate',
    'Copy and paste clips to another frame, with their effects and keyframes.',
  ],
  reorder_clips: ['clip reorder', 'Put neighbouring clips on a track in another order.'],
  link_clips: ['clip link', 'Link clips, so that they are selected and move together.'],
  unlink_clips: ['clip unlink', 'Detach linked clips from each other, such as a video from its sound.'],
  reverse_clips: ['clip reverse', 'Play clips backwards, or forwards again.'],
  freeze_frame: ['clip freeze', 'Hold one frame of a video clip as a still picture.'],
  convert_to_shapes: [
    'clip to-shapes',
    'Turn a text, a picture or an outline into shapes that can be edited.',
  ],
  trace_into_layers: ['trace', 'Trace a still picture into layers that can be edited.'],
  join_clips: ['clip join', 'Join the two pieces of a split clip back into one.'],
  ripple_delete_clips: ['clip ripple-delete', 'Delete clips and close the gaps that they leave.'],
  close_gap: ['timeline close-gap', 'Close an empty gap on a track.'],
  close_gaps: ['timeline close-gaps', 'Close several empty gaps on a track.'],
  list_tracks: ['track list', 'The tracks, top to bottom, with their IDs and settings.'],
  list_markers: ['marker list', 'The markers, with their IDs, frames, labels and notes.'],
  list_motion_tracks: ['track paths', 'The motion tracks on clips and the layers that follow them.'],
  read_stabilization: ['stabilize status', 'Which clips are stabilised, how, and how much they shook.'],
  read_footage: ['footage status', 'Where eye contact, erased objects and depth effects of the clips stand.'],
  read_camera_track: [
    'track camera status',
    'The clips with a solved 3D camera: its error, lens and ground.',
  ],
  inspect_finishing: [
    'clip finishing',
    'The effects, keyframes, behaviours, presets and transitions of clips, with their IDs.',
  ],
  matte_person: [
    'matte person',
    'Give people in video clips a matte, to replace the background or put titles behind them.',
  ],
  lift_subject: ['matte lift', 'Lift the subject at a point of a video clip off its background.'],
  remove_matte: ['matte remove', 'Bring back the whole picture of clips whose subject was cut out.'],
  place_behind_subject: ['matte behind', 'Put titles or other layers behind the person in the shot.'],
  occlude_layers: [
    'matte occlude',
    'Choose how a subject in the shot covers layers: wholly, partly or as a halo.',
  ],
  matte_box: ['matte box', 'Pick an object in a video clip with a box and follow it (SAM 2.1).'],
  read_matte_candidates: [
    'matte candidates',
    'The objects that a click on a video clip may mean, best first.',
  ],
  refine_matte: ['matte refine', "Correct an object's matte with a click or brush strokes."],
  read_matte_status: ['matte status', 'Where the mattes of video clips stand.'],
  read_faces: ['matte faces', 'Where the faces are in a video clip (desktop app on the Mac).'],
  read_pose: ['matte pose', 'Where bodies or hands are in a video clip (desktop app on the Mac).'],
  get_edit_history: ['history', 'The undo and redo entries, newest first.'],
  undo_edit: ['undo', 'Undo the newest edit (or --entry-id from history).'],
  redo_edit: ['redo', 'Redo the newest undone edit (or --entry-id).'],
  transcribe_media: [
    'speech transcribe',
    "Transcribe a clip's or asset's speech with word timings (uses credits unless on this device).",
  ],
  read_transcript: ['speech transcript', 'The spoken words of a clip or asset, with their IDs and times.'],
  search_transcript: ['speech search', 'Find the part of the timeline where somebody says given words.'],
  cut_transcript: ['speech cut', 'Cut spoken words or sentences, or keep only them.'],
  remove_fillers: [
    'speech fillers',
    'Remove ums, uhs and other filler words, after the person reviews them.',
  ],
  remove_silence: ['speech silence', 'Cut out the pauses and other silence, after the person reviews them.'],
  find_retakes: ['speech retakes', 'Find every take of a spoken phrase.'],
  add_captions: [
    'caption add',
    'Add captions (subtitles) that follow the spoken words of clips, or translate them.',
  ],
  list_captions: ['caption list', "A clip's caption lines, with their IDs and times."],
  follow_captions: ['caption follow', "Make captions follow the speaker's face."],
  set_caption_look: ['caption look', 'Choose what draws the caption lines: their own style or a code layer.'],
  list_caption_styles: ['caption styles', 'The built-in caption styles, by ID.'],
  export_subtitles: ['caption export', 'Write subtitles as SRT or VTT.'],
  list_audio_options: [
    'audio options',
    'Bundled sound effects (--category sfx) or voices (--category voices).',
  ],
  import_sfx: ['audio sfx', 'Bring a bundled sound effect into the library (free).'],
  generate_sfx: [
    'audio sfx make',
    'Make a whoosh, riser, hit, pop, click… on this device (free), placed on frames, cuts or beats.',
  ],
  place_audio: ['audio place', 'Place sounds on a track at exact frames, or where a layer lands.'],
  measure_audio: ['audio measure', 'The level, loudness and pauses of a sound file.'],
  analyze_audio: ['audio analyze', 'The tempo, beats, sections, loudness and clipping of a sound.'],
  read_waveform: ['audio waveform', 'See a stretch of sound as text, on its source or edit clock.'],
  normalize_audio: ['audio normalize', "Set clips' volume so each plays at a loudness (LUFS)."],
  split_voiceover: ['audio split-voiceover', 'Split a voiceover at its pauses, so that each line is a clip.'],
  measure_mix: ['audio mix', 'Check the sound of the whole video: loudness, peaks, clicks and drop-outs.'],
  understand_media: [
    'understand',
    'Log the shots of footage and the bars of music on this device (no credits, no images).',
  ],
  make_music: ['music make', 'Compose a free music bed of an exact length on this device.'],
  fit_music: ['music fit', 'Put background music or a song under the video, at the right length and level.'],
  list_generation_models: ['generate models', 'The hosted models for images, video, music and voices.'],
  generate_media: ['generate', 'Generate images, video, music or sound with a hosted model (uses credits).'],
  generate_voiceover: ['generate voiceover', 'Narrate a script with a built-in voice (credits).'],
  edit_properties: [
    'property set',
    'Set any property on layers by key, or key it at a frame (--edits list).',
  ],
  describe_properties: [
    'property list',
    'What can be set on layers to move, resize, rotate or fade them: keys, ranges and units.',
  ],
  list_finishing_options: [
    'options',
    'Effects, looks, fonts, transitions, presets, text styles, shaders and 3D settings by ID.',
  ],
  create_graphic: [
    'graphic create',
    'Place an HTML code layer (scene.json) or a sequence of scenes (sequence.json).',
  ],
  revise_graphic: ['graphic revise', 'Change the source or the controls of a placed code layer.'],
  preview_graphic: ['graphic preview', 'See up to six frames of a code layer before it is placed.'],
  read_graphic: ['graphic read', 'The source, controls and values of a code layer.'],
  set_graphic_inputs: [
    'graphic inputs',
    'Choose what a code layer reads from the timeline: a cut-out, a layer, words or beats.',
  ],
  import_graphic_resources: ['graphic resources', 'Let the person pick the files that a code layer needs.'],
  read_timeline_frame: ['look frame', 'Show a frame of the video as a picture.'],
  read_filmstrip: ['look strip', 'See up to 48 frames of the video in one picture.'],
  read_contact_sheet: ['look sheet', 'See a few moments, or every shot of a source video, in one picture.'],
  read_layer_render: ['look layers', 'See chosen layers alone, on a transparent background.'],
  inspect_layout: ['look layout', 'Where things sit on a frame; --report tells what is cut off or overlaps.'],
  read_scopes: ['look scopes', 'The brightness and colours of a frame as numbers.'],
  compare_reference: ['look compare', 'How a frame differs from a reference picture.'],
  verify_video: ['verify', 'Check the whole video for mistakes before it is called finished.'],
  export_project: [
    'render',
    `Export the video as ${formatNames('video')}, or only its sound as ${formatNames('audio')}.`,
  ],
  preview_timeline: [
    'render preview',
    'A preview file for the person to watch, made only when they ask for one.',
  ],
  get_export_job: ['render status', 'How far an export or preview is.'],
  cancel_export: ['render cancel', 'Stop an export or preview.'],
  inspect_export: ['render check'],
  export_lut: ['render lut', "Write a clip's grade as a .cube LUT."],
  ask_user: ['ask', 'Ask the person up to four questions on one card.'],
}

/**
 * Describes a tool that takes a list of typed operations. The batch name sends several at once,
 * and the operation names are shortcuts for one. Operation keys need to be unique only within
 * their tool: "remove" is "marker remove" under edit_markers and "stabilize remove" under
 * edit_stabilization, and "apply" is "shader apply" under edit_shader but "attach" under
 * edit_motion_tracks. The keys are plain strings to the compiler, so one that matches no operation
 * of its tool still compiles. Both members use CommandRow and not ToolRow, so a summary cannot be
 * left off.
 */
interface BatchCommand {
  /** The command that takes the whole list of operations. */
  batch: CommandRow
  /** The commands that send one operation each, by its type. */
  operations: Readonly<Record<string, CommandRow>>
}

/** The summary of an operation also names its undo step. */
export const BATCH_COMMANDS: Readonly<Partial<Record<ToolName, BatchCommand>>> = {
  edit_timeline: {
    batch: ['timeline edit', 'Up to 24 timeline operations as one Undo step (--operations as JSON).'],
    operations: {
      move_clip: ['clip move', 'Move a clip to a frame, or to another track.'],
      set_speed: ['clip speed', "Change a clip's playback speed (0.1–10)."],
      set_frame_blending: ['clip frame-blending', 'Blend or interpolate frames, for smooth slow motion.'],
      set_time_remap: ['clip time-remap', 'Remap time with keys of source seconds; [] ends it.'],
      set_speed_ramp: ['clip speed-ramp', 'Ramp speed with keys over the clip; [] ends it.'],
      update_text: ['text update', 'Change the words of a title or other text, or fix a typo.'],
      set_text_changes: ['text changes', 'Let a text show other words from given frames on; [] ends it.'],
      set_transform: [
        'clip transform',
        'Position, scale, rotation, opacity, anchor, 3D pose of layers (offsets from the canvas centre).',
      ],
      set_layer_switches: ['clip switches', "Turn layers' 3D or motion blur on or off."],
      set_masks: ['clip masks', "Replace a layer's masks (box coordinates 0–1)."],
      group_clips: ['clip group', 'Group layers in a box that can have a fill, padding and a layout.'],
      ungroup: ['clip ungroup', 'Dissolve a group; its layers stay where they are.'],
      set_parent: ['clip parent', 'Make layers follow another layer; null detaches.'],
      set_rig: ['clip rig', 'Let a chain of layers reach for a target, or a layer follow several others.'],
      set_track_matte: [
        'clip matte',
        'Show layers only where another layer, then hidden, is opaque or bright; null ends it.',
      ],
      set_html_paint: ['graphic paint', "Fill shapes or groups with a code layer's picture; null ends it."],
      set_constraints: [
        'clip constraints',
        'Choose how layers keep their place when the canvas changes size.',
      ],
      create_compound_clip: ['compound create', 'Nest clips in one compound clip.'],
      dissolve_compound_clip: ['compound dissolve', "Put a compound clip's contents back on the timeline."],
      create_sequence: ['sequence new', 'Make a sequence tab, empty or copied --from Main or a sequence.'],
      rename_sequence: ['sequence rename', 'Rename a sequence tab, named by --sequence-id (name or ID).'],
      delete_sequence: [
        'sequence delete',
        'Delete a sequence tab and the clips that play it; never Main or the open tab.',
      ],
      set_group_style: ['clip group-style', "Change a group's fill, outline, corners, padding and layout."],
      set_caption_style: ['caption style', "Change captions' style, size, place, colour or case."],
      set_caption_text: ['caption text', 'Correct the words of one caption line.'],
      set_captions_enabled: ['caption toggle', "Show or hide clips' captions."],
      add_transition: [
        'transition add',
        'A transition on the cut between two clips (--presentation from options transitions).',
      ],
      split_clip: ['clip split', 'Split a clip in two at a frame.'],
      trim_clip: ['clip trim', 'Make a clip shorter or longer by frames at its start or end.'],
      set_volume: ['audio volume', "Set clips' volume in dB (0 is unity)."],
      replace_media: [
        'clip replace',
        'Replace a shot, sound or picture by another file, everywhere or in some clips.',
      ],
      delete_clips: ['clip delete', 'Delete clips, leaving gaps.'],
      add_title: ['text add', 'Add a title or other text on a track.'],
      set_canvas: [
        'project canvas',
        'Make the video vertical (TikTok, Reels), square or wide; set its frame rate or background.',
      ],
    },
  },
  finish_timeline: {
    batch: ['finish', 'Up to 24 finishing operations as one Undo step (--operations).'],
    operations: {
      set_text_style: [
        'text style',
        'Make titles and other text red, bigger, smaller or bold, or change their font.',
      ],
      style_text: ['text rich', 'Style some words or letters of a text on their own.'],
      set_text_preset: ['text preset', 'Give texts a designed style (options text_styles).'],
      set_crop: [
        'clip crop',
        'Crop layers by shares of their picture, 0 to 0.99 from each edge; null ends it.',
      ],
      style_shape: ['shape style', "Change shapes' fill, outline, corners and path."],
      add_shape: ['shape add', 'Add a rectangle, circle, star or other shape.'],
      add_adjustment_layer: [
        'effect adjustment-layer',
        'Add a layer whose effects grade every track below it.',
      ],
      set_blend_mode: ['clip blend', 'Choose how layers blend with what lies below them.'],
      set_layer_styles: ['clip styles', 'Give layers a shadow, glow, stroke, bevel or overlay.'],
      layout: ['clip align', 'Align, centre or spread out layers, or resize them to fit or fill the canvas.'],
      set_audio: [
        'audio set',
        'Make clips louder, quieter or mute, fade their sound in or out, or set pitch, pan and EQ.',
      ],
      add_audio_effect: [
        'audio effect add',
        'Add noise reduction, reverb, a compressor or another effect to clips.',
      ],
      update_audio_effect: ['audio effect set', 'Change an audio effect, or turn it on or off.'],
      remove_audio_effect: ['audio effect remove', 'Delete an audio effect from a clip.'],
      add_effect: [
        'effect add',
        'Make a picture brighter, darker, blurred or black and white, key a green screen and more (options effects).',
      ],
      update_effect: ['effect update', 'Change an effect, or turn it on or off.'],
      remove_effect: ['effect remove', 'Delete an effect from a layer.'],
      paint_liquify: ['effect liquify', 'Push, swell or twirl parts of a picture with brush strokes.'],
      apply_look: ['effect look', 'Apply a colour look (options looks) at an intensity.'],
      set_keyframes: ['keyframe set', 'Key a property of a layer at clip-relative frames, with easing.'],
      remove_keyframes: ['keyframe remove', 'Delete keyframes of a property.'],
      set_behaviours: ['keyframe behaviours', 'Let a layer wiggle, bounce, follow a path or react to sound.'],
      set_expression: ['keyframe expression', 'Drive a property with an expression; null ends it.'],
      bake_expression: ['keyframe bake-expression', "Turn a property's expression into keyframes."],
      bake_behaviours: ['keyframe bake-behaviours', "Turn a layer's behaviours into keyframes."],
      keyframe_assist: ['keyframe assist', 'Reverse, smooth, wiggle or scale the keyframes of a range.'],
      set_group_states: [
        'clip group-states',
        'Set arrangements of a group and the timed moves between them.',
      ],
      set_property_link: ['keyframe link', "Make a property follow another layer's; null ends it."],
      set_text_motion: ['text motion', 'Give texts an entrance, an exit or a loop (options text_motion).'],
      set_puppet: ['clip puppet', "Bend a layer's shape with pins; null ends it."],
      set_text_animators: [
        'text animators',
        "Replace a text's animators, which move its letters, words or lines.",
      ],
      update_transition: ['transition update', "Change a transition's kind, length or easing."],
      remove_transition: ['transition remove', 'Delete a transition from its cut.'],
      set_ducking: [
        'audio duck',
        'Make the music quieter while somebody talks in other clips; null ends it.',
      ],
      caption_edit: ['caption edit', "Correct one caption's words or timing, split or merge it, or hide it."],
      style_caption_words: ['caption words', 'Emphasise or style single words of a caption.'],
    },
  },
  edit_3d: {
    batch: ['3d edit', 'Up to 24 3D operations as one Undo step (--operations).'],
    operations: {
      add_camera: ['3d camera-add', 'Add a 3D camera.'],
      set_camera: ['3d camera', "Change a 3D camera's lens, place, aim or depth of field."],
      frame_camera: ['3d frame', 'Move a 3D camera so that it shows the given layers.'],
      add_orbit_null: ['3d orbit-null', 'Add a null that turns a 3D camera around its point of interest.'],
      add_light: ['3d light-add', 'Add a light for 3D layers.'],
      set_light: ['3d light', "Change a light's kind, colour, strength, place or shadows."],
      set_material: ['3d material', 'Choose how 3D layers take light and shadows.'],
      set_scene: ['3d scene', 'Set the shadows, exposure, bloom and tone mapping of the 3D scene.'],
      add_model: ['3d model-add', 'Place a 3D model from the library.'],
      set_model: ['3d model', "Change a 3D model's materials, animation or pivot."],
      add_primitive: ['3d primitive', 'Add a box, a sphere or another solid.'],
      set_geometry: ['3d extrude', 'Give text and shapes depth and a bevel; null makes them flat.'],
    },
  },
  edit_shader: {
    batch: ['shader edit', 'Several shader operations as one Undo step (--operations).'],
    operations: {
      create: ['shader create', 'Write a custom shader for the project.'],
      import: ['shader import', 'Bring in a shader that was written for another tool.'],
      update: ['shader update', "Change a custom shader's source or controls."],
      apply: ['shader apply', 'Put a custom shader on layers as an effect.'],
      add_layer: ['shader layer', 'Add a layer that a custom shader draws.'],
      set_values: ['shader values', "Set a placed shader's controls and inputs."],
      set_transition: ['shader transition', 'Use a custom shader as the transition between two clips.'],
      duplicate: ['shader duplicate', 'Copy a custom shader, to change the copy.'],
      remove: ['shader remove', 'Delete a custom shader from the project.'],
    },
  },
  apply_presets: {
    batch: ['preset edit', 'Several preset operations as one Undo step (--operations).'],
    operations: {
      apply_preset: [
        'preset apply',
        'Let layers come in, go out, push in, pan or pulse (options motion_presets, text_presets).',
      ],
      apply_transition_preset: [
        'transition preset',
        'Put a designed transition on the cut between two clips.',
      ],
      remove_preset: ['preset remove', 'Remove a preset and all that it changed on a layer.'],
    },
  },
  organize_assets: {
    batch: ['media organize', 'Several library operations as one Undo step.'],
    operations: {
      create_folder: ['media folder-add', 'Add a library folder.'],
      rename_folder: ['media folder-rename', 'Rename a library folder.'],
      move_folder: ['media folder-move', 'Move a library folder into another.'],
      delete_folder: ['media folder-delete', 'Delete an empty library folder.'],
      assign_assets: ['media file', 'File assets under a library folder; null takes them out.'],
      label_asset: ['media label', 'Name an asset; null clears the name.'],
      tag_assets: ['media tag', 'Add tags to assets, or take them off.'],
      propose_plan: [
        'plan propose',
        'Propose the plan of a video you will write or spend credits on: brief, scenes, voice, music.',
      ],
      write_script: ['script write', "Write the plan's scenes anew."],
      revise_script: ['script revise', 'Change parts of the plan: scenes, brief, voice, music or comments.'],
      mark_build: ['plan build', 'Tell how far the building of a planned scene is.'],
      save_blueprint: ['blueprint save', 'Save the plan as a blueprint for later videos.'],
      delete_blueprint: ['blueprint delete', 'Delete a saved blueprint.'],
      save_series: ['series save', 'Save the project as a series, with rules that its videos keep.'],
      remember_series: ['series remember', 'Add a rule that the videos of the series keep.'],
    },
  },
  edit_tracks: {
    batch: ['track edit', 'Several track operations as one Undo step.'],
    operations: {
      add: ['track add', 'Add a video or audio track.'],
      update: ['track update', 'Name, lock, mute, hide or solo a track, or set its gain.'],
      remove_empty: ['track remove-empty', 'Delete tracks that hold nothing.'],
      reorder: ['track reorder', 'Put the tracks in another order.'],
      group: ['track group', 'Gather tracks under one header.'],
      ungroup: ['track ungroup', 'Remove a group header; its tracks stay.'],
      collapse: ['track collapse', 'Fold a track group into one row.'],
      expand: ['track expand', 'Open a folded track group.'],
    },
  },
  edit_markers: {
    batch: ['marker edit', 'Several marker operations as one Undo step.'],
    operations: {
      add: ['marker add', 'Add a marker, or a range with a note.'],
      update: ['marker update', "Change a marker's label, colour, length or note."],
      move: ['marker move', 'Move a marker to another frame.'],
      remove: ['marker remove', 'Delete a marker.'],
      trigger: ['marker trigger', 'Let a marker start a beat, zoom, emphasis, cut or sound.'],
      untrigger: ['marker untrigger', 'Remove what a marker starts.'],
      beats: ['marker beats', "Mark the bars or beats of a clip's sound."],
      set_range: ['marker range', 'Set the in and out points of the timeline.'],
      clear_range: ['marker clear-range', 'Clear the in and out points.'],
    },
  },
  edit_motion_tracks: {
    batch: ['track motion', 'Several tracking operations as one Undo step.'],
    operations: {
      point: ['track point', "Track a point in a clip's picture (source pixels)."],
      plane: ['track plane', 'Track the four corners of a screen, sign or wall (source pixels).'],
      object: ['track object', "Track an object in a clip's picture (its box in source pixels)."],
      face: ['track face', 'Track a face (its box, or the largest face).'],
      hand: ['track hand', 'Track a hand (its box, or the largest hand).'],
      apply: ['attach', 'Make a layer follow what was tracked in a clip.'],
      blur_faces: ['track blur-faces', "Blur people's faces through a whole clip."],
      bake: ['track bake', 'Turn what a layer follows into keyframes.'],
      remove: ['track remove', 'Remove a motion track, or stop a layer from following it.'],
    },
  },
  edit_stabilization: {
    batch: ['stabilize edit', 'Several stabilisation operations as one Undo step.'],
    operations: {
      stabilize: ['stabilize clip', 'Steady the shaky footage of a clip.'],
      remove: ['stabilize remove', 'Take the stabilisation off a clip.'],
    },
  },
  edit_camera_track: {
    batch: ['track camera edit', 'Several 3D camera operations as one Undo step.'],
    operations: {
      solve: ['track camera solve', 'Find how the camera of a video clip moved in 3D.'],
      ground: ['track camera ground', 'Choose the floor of a solved clip.'],
      camera: ['track camera lay', 'Add a 3D camera that moves as the filmed one did.'],
      text: ['track camera text', 'Lay a 3D text on the ground of a solved clip.'],
      remove: ['track camera remove', "Remove a clip's solved camera."],
    },
  },
  edit_footage: {
    batch: ['footage edit', 'Several footage fixes as one Undo step.'],
    operations: {
      reframe: ['reframe clip', 'Fill the canvas with a clip of another shape and keep its subject in view.'],
      reframe_timeline: [
        'reframe sequence',
        'Make the timeline another shape (9:16) and reframe every clip.',
      ],
      follow_cursor: ['zoom follow-cursor', 'Zoom in on the clicks of a screen recording.'],
      eye_contact: ['clip eye-contact', 'Turn the eyes of a speaker to the camera.'],
      erase_object: ['matte erase', 'Erase an object from a video clip and fill its place.'],
      remove: ['footage remove', 'Take eye contact or an erased object off again.'],
      set_depth: ['depth set', 'Blur, fog or cut out a clip by the distance from the camera.'],
      remove_depth: ['depth remove', 'Take the depth effect off a clip.'],
    },
  },
  edit_graphic: {
    batch: ['graphic edit', 'Several hand edits to code layers as one Undo step.'],
    operations: {
      set_parts: [
        'graphic part',
        "Edit a code layer's named parts: place, words, colours, hidden (--parts list).",
      ],
      retime: ['graphic retime', "Move a code layer's beats in time, or stretch it."],
    },
  },
}

/**
 * Describes a command that opens up one nested field of a tool, so that what lies inside it can be
 * typed as flags. For "fetch" the flags come from inside link of import_assets, and for "capture"
 * from inside page of the same tool. One tool with several uses can so appear as several small
 * commands. The type ties neither the argument nor the extra fields to the tool's schema: they are
 * plain strings, so when a field is renamed in the tool, the rows have to be changed by hand, with
 * no compile error to point to them.
 */
interface ArgumentCommand {
  /**
   * The full words of the command with single spaces between them, like the first item of a row in
   * the tables above. One word is enough for "fetch" and "capture", while "plan read" and "avatar
   * make" fall under the groups "plan" and "avatar". Keep it different from the names in the other
   * tables: the catalogue picks a record by comparing whole names and takes the first that is
   * equal, so a second command of the same name would not be reached.
   */
  name: string
  /**
   * The tool that the call goes to. ToolName makes a removed or renamed tool show up as a compile
   * error in the rows. It does not have to be unique: two rows name import_assets, and that tool
   * also has "media import" in TOOL_COMMANDS. For this reason the commands form an array and not a
   * record keyed by tool, in which the second row for import_assets would have no place.
   */
  tool: ToolName
  /** The field of the tool whose own fields are the flags. */
  argument: string
  /** Fields of the tool that are flags beside them. */
  with?: readonly string[]
  /**
   * Required, although a row of TOOL_COMMANDS may leave its summary out. The fallback there is the
   * first sentence of the tool's description, which belongs to the tool as a whole. "fetch" and
   * "capture" both call import_assets, so with that fallback they would read the same and nobody
   * could choose between them. Write it about the one field that the command opens, and not about
   * everything that the tool can do.
   */
  summary: string
}

/**
 * Each row gives a narrower way into a tool that also has a general command. "plan read" takes its
 * flags from inside plan of read_project, whose general command is "project info". "avatar make"
 * is the one row with extra fields: operationId, text, voiceId and language belong to
 * generate_voiceover itself, beside avatar. Without that list only the fields inside avatar would
 * be flags, and there would be none for the script's text. The names are spelled as the tool's
 * fields, in camel case, although the summaries show flags in the form --entry-id.
 */
export const ARGUMENT_COMMANDS: readonly ArgumentCommand[] = [
  {
    name: 'fetch',
    tool: 'import_assets',
    argument: 'link',
    summary: 'Download a video page or a media link into the library, with its source.',
  },
  {
    name: 'plan read',
    tool: 'read_project',
    argument: 'plan',
    summary: "The project's plan: brief, scenes with their spans, words and credits, totals and versions.",
  },
  {
    name: 'capture',
    tool: 'import_assets',
    argument: 'page',
    summary: 'Capture a web page: screenshots, a scroll video and its text map, for article-to-video.',
  },
  {
    name: 'avatar make',
    tool: 'generate_voiceover',
    argument: 'avatar',
    with: ['operationId', 'text', 'voiceId', 'language'],
    summary:
      'A presenter or any picture in Assets speaks a script or an audio file as a lip-synced video, placed when it renders (credits).',
  },
]

/**
 * Describes a command that is a tool with some of its arguments already filled in. Unlike an
 * ArgumentCommand it opens no nested field; it narrows a general tool to one use, so that people
 * need not know which argument selects it. The values are unknown to the compiler, so neither a
 * wrong key nor a wrong type of value among them is caught here. A change to the tool's arguments
 * therefore has to be carried over to the rows by hand.
 */
interface FixedCommand {
  /**
   * Files the command under the first word where people would look for it, which need not be the
   * word that the tool's general command uses. "avatar list" calls the same tool as "audio
   * options", and "sequence list" calls the same tool as "project compositions". The first word
   * also has to match a key of COMMAND_GROUPS for the group to be described, so a row with a new
   * first word and a second word after it needs an entry there too.
   */
  name: string
  /**
   * May repeat a tool that already has a row in TOOL_COMMANDS, as both rows do: list_audio_options
   * is "audio options" there and list_compositions is "project compositions". The row there leaves
   * the arguments to the caller, while a row here is tied to its preset ones. ToolName guards the
   * spelling of the tool, but it does not check whether that tool accepts the preset keys.
   */
  tool: ToolName
  /** What every call carries. */
  fixed: Readonly<Record<string, unknown>>
  /**
   * Says what the narrowed call gives, not what the tool can do. The summary of "audio options"
   * speaks of sound effects and voices, while "avatar list", which calls the same tool, speaks of
   * presenters, because its category is already chosen. The field is not optional, so a new row
   * cannot lean on the tool's own description, which covers more than this one use. If the preset
   * values change, this line has to change with them.
   */
  summary: string
}

/**
 * "avatar list" sends the category avatars to list_audio_options, where "audio options" leaves the
 * caller to pass --category sfx or voices. "sequence list" sends sequences as true to
 * list_compositions, and so asks for Main and the sequence tabs, where the general command is
 * about compound clips. Both first words are spread over several tables: "avatar make" is in
 * ARGUMENT_COMMANDS, and "sequence new", "sequence rename" and "sequence delete" are operations of
 * edit_timeline in BATCH_COMMANDS. Look in all of them, and in COMMAND_GROUPS, before changing
 * either word.
 */
export const FIXED_COMMANDS: readonly FixedCommand[] = [
  {
    name: 'avatar list',
    tool: 'list_audio_options',
    fixed: { category: 'avatars' },
    summary: 'The presenters that an avatar video can use.',
  },
  {
    name: 'sequence list',
    tool: 'list_compositions',
    fixed: { sequences: true },
    summary: 'Main and the sequence tabs, each its own video, and which is open.',
  },
]

/** Second names of a tool. */
export const ALIASES: readonly { name: string; tool: ToolName; summary: string }[] = [
  {
    name: 'depth edit',
    tool: 'edit_footage',
    summary: 'Several depth effects (and other footage fixes) as one Undo step.',
  },
  {
    name: 'depth status',
    tool: 'read_footage',
    summary: "The clips' depth effects and where their depth maps stand.",
  },
]

/** What the commands with a common first word are about; a command of one word speaks for itself. */
export const COMMAND_GROUPS: ReadonlyMap<string, string> = new Map([
  ['3d', 'cameras, lights, models, materials and solid text'],
  ['audio', 'volume, fades, effects, sound effects and the mix'],
  ['avatar', 'presenters that speak a script'],
  ['blueprint', 'plans kept for later videos'],
  ['caption', 'captions and subtitles'],
  ['clip', 'clips and layers: place, time, size, look and grouping'],
  ['compound', 'clips nested in one'],
  ['context', 'what the person pointed at'],
  ['depth', "effects by a clip's own depth"],
  ['effect', 'visual effects and colour looks'],
  ['footage', 'eye contact and erased objects'],
  ['generate', 'hosted models for pictures, video, music and voices'],
  ['graphic', 'code layers: titles, lower thirds and motion graphics written in HTML'],
  ['keyframe', 'animation: keyframes, behaviours, expressions and links'],
  ['look', 'pictures and measures of the video'],
  ['marker', 'markers, beats and the in/out range'],
  ['matte', 'people and objects cut out of video'],
  ['media', 'the library: importing, finding and filing footage, sounds and fonts'],
  ['music', 'music beds'],
  ['plan', 'the plan of the video'],
  ['preset', 'designed motion for text and layers'],
  ['project', 'the open project: contents, canvas, saving'],
  ['property', 'every setting of a layer by its key'],
  ['reframe', 'other shapes, such as 9:16'],
  ['render', 'exports and previews'],
  ['script', "the plan's scenes and narration"],
  ['sequence', 'sequence tabs, each a video of its own'],
  ['series', 'videos that share rules'],
  ['shader', 'custom shaders'],
  ['shape', 'rectangles, circles, stars and paths'],
  ['speech', 'transcripts, and cuts by what is said'],
  ['stabilize', 'shaky footage'],
  ['stock', 'stock video and images'],
  ['text', 'titles and other text'],
  ['timeline', 'gaps, and several edits at once'],
  ['track', 'tracks, and motion tracked in footage'],
  ['transition', 'transitions between clips'],
  ['zoom', 'zooms on screen recordings'],
])

/**
 * Has to stay a function declaration. TOOL_COMMANDS calls it twice while the module is still
 * loading, far above this line, and that works because declarations are hoisted; a const with an
 * arrow function here would throw a ReferenceError on import. For the same reason AGENT_FORMATS
 * and EXPORT_FORMATS must already hold their values when this module runs, so an import cycle with
 * export-formats could break the load. The result is fixed at that moment: formats added to the
 * list later would not show in the summary of "render".
 */
function formatNames(wanted: 'video' | 'audio'): string {
  // Walks AGENT_FORMATS and not EXPORT_FORMATS, so the names come in the order of that list, and a
  // format missing from it is left out even if it has an entry in EXPORT_FORMATS. Each item must
  // have such an entry, because the filter takes mode out of it and would throw on undefined,
  // which would stop the whole module from loading. The two calls ask for video and audio in turn,
  // so a format with another mode would appear in neither half of the summary.
  const formats = AGENT_FORMATS.map((format) => EXPORT_FORMATS[format]).filter(({ mode }) => mode === wanted)
  // Cuts each label at its first middle dot that has a space on both sides, and drops the rest. A
  // label of the form "A · B · C" becomes "A", because the match starts at the first separator and
  // runs to the end of the line. A label without the separator stays whole, and so does "A·B",
  // which lacks the spaces. Nothing removes duplicates: "A · B" and "A · C" would hand "A" to
  // inWords twice, so labels that differ only after the dot cannot be told apart in the summary.
  return inWords(formats.map(({ label }) => label.replace(/ · .*/, '')))
}
