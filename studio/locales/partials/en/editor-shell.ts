/**
 * Gathers English texts for the editor's surroundings, spread over seven root keys. Several roots
 * are also used by other English partials: account.tabs gains keyboard here, for instance, so a
 * join has to reach that depth or the other tab names would be lost.
 */
const account = { tabs: { keyboard: 'Keyboard' } }

/**
 * taken names both the keys and their present owner, so the user knows what replace would take
 * them from.
 */
const projects = {
  settings: {
    hotkeys: {
      search: 'Search commands and keys',
      import: 'Import preset…',
      importFailed: '“{{name}}” could not be imported',
      importFailedHint: 'Choose a file with keyboard shortcuts in JSON form.',
      resetAll: 'Reset all',
      groups: 'Groups',
      all: 'All commands',
      noMatches: 'No command matches.',
      pressKey: 'Press the new keys…',
      reset: 'Reset {{name}}',
      clear: 'Remove the keys of {{name}}',
      taken: '{{keys}} already belongs to “{{name}}”.',
      replace: 'Replace',
      keyboardHint: 'Press a key to find its command, or a modifier to see what the keys do with it.',
      sections: {
        project: 'Project',
        view: 'View',
        playback: 'Playback',
        tools: 'Tools and timeline',
        editing: 'Editing',
        markers: 'Markers and range',
        keyframes: 'Keyframes',
      },
    },
  },
}

/**
 * readyNotAdded is for work that finished but could not be placed; neverReached is the case in
 * which nothing was charged.
 */
const backgroundTasks = {
  neverReached: 'This work never reached Quobrix, so nothing was charged.',
  readyTitle: '{{title}} is ready',
  readyNotAdded: '{{title}} is ready but could not be added',
  keepsTrying: 'Quobrix keeps trying while this project is open.',
  openProject: 'Open its project to add it.',
  savedToAssets: 'Saved to this project’s Assets.',
}

/**
 * toneMapping, defaultLighting and shadowQuality store their heading as title among the option
 * labels, so skip it when listing options.
 */
const editor = {
  emptyProject: { title: 'Start editing', addMedia: 'Add media', addText: 'Add text' },
  panels: { layers: 'Layers' },
  layerTree: { empty: 'No layers yet.' },
  canvasPanel: {
    controls: 'Controls',
    renameControl: 'Rename {{name}}',
    scene3d: {
      title: '3D scene',
      exposure: 'Exposure',
      toneMapping: { title: 'Tone mapping', none: 'None', aces: 'ACES', agx: 'AgX', neutral: 'Neutral' },
      defaultLighting: { title: 'Light', studio: 'Studio', none: 'None' },
      shadowQuality: { title: 'Shadows', low: 'Low', medium: 'Medium', high: 'High' },
      bloom: {
        title: 'Bloom',
        hint: 'Bright places of the scene glow.',
        intensity: 'Intensity',
        threshold: 'Threshold',
        radius: 'Radius',
      },
      ambientOcclusion: {
        title: 'Occlusion',
        hint: 'Corners and places where things meet are darker.',
        intensity: 'Intensity',
        radius: 'Radius',
      },
    },
  },
}

/**
 * The result texts take an action label before the colon: "Clear caches" gives "Clear caches:
 * done". partial keeps a half-finished run from being reported as a success.
 */
const settings = {
  maintenance: {
    title: 'Media upkeep',
    clearCaches: 'Clear caches',
    clearProxies: 'Delete proxies',
    regenerateThumbnails: 'Redraw thumbnails',
    success: '{{action}}: done',
    partial: '{{action}}: done in part',
    failure: '{{action}}: failed',
  },
}

const player = { outputLevel: 'Output level' }

/**
 * level is the short track label, apart from the player's outputLevel.
 */
const timeline = { trackHeader: { level: 'Level', resetWidth: 'Reset the width' } }

/**
 * The constant names become the root keys, so renaming a constant breaks lookups.
 */
export default { account, projects, backgroundTasks, editor, settings, player, timeline }
