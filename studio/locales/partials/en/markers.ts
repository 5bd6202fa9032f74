/**
 * Texts for markers on the timeline and the triggers attached to them. A marker is a point or a
 * stretch of time, and its triggers start something there and move along with it. `kind` names
 * what a trigger does and `tier` how strong an emphasis is; both have an `accent`, which means a
 * sound in the first and the third rank in the second. `triggerCount` takes its form from the
 * count: "1 trigger", "2 triggers".
 */
export const timeline = {
  markers: {
    title: 'Markers',
    add: 'Add marker',
    addOnClip: 'Add marker on the clip',
    previous: 'Previous marker',
    next: 'Next marker',
    edit: 'Edit marker',
    empty: 'No markers yet. Add one to note a moment or to start something there.',
    onClip: 'On a clip',
    noClip: 'No clip lies under this marker',
    triggerCount_one: '{{count}} trigger',
    triggerCount_other: '{{count}} triggers',
    note: 'Note',
    notePlaceholder: 'What happens here?',
    length: 'Length',
    seconds: 's',
    triggers: 'Triggers',
    noTriggers: 'Nothing starts here yet. A trigger moves with its marker.',
    addTrigger: 'Add trigger',
    removeTrigger: 'Remove trigger',
    does: 'Does',
    layer: 'Layer',
    noLayers: 'There is no layer for this',
    missingLayer: 'The layer was deleted',
    scale: 'Scale',
    sceneTime: 'Time in the scene',
    beatName: 'Beat',
    beatPlaceholder: 'A label of the scene’s timeline, or any name',
    tierLabel: 'Emphasis',
    tier: { primary: 'Primary', secondary: 'Second', accent: 'Third' },
    kind: {
      beat: 'Start a beat of the scene',
      zoom: 'Zoom in',
      emphasis: 'Emphasize words',
      cut: 'Hold the cut',
      accent: 'Start a sound',
    },
  },
}

/**
 * Hotkey descriptions sit below `projects.settings.hotkeys`, where the project texts keep the rest
 * of the hotkey settings, so both have to survive the merge.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: { addClipMarker: 'Add marker on the clip at the playhead', removeMarker: 'Remove the marker' },
    },
  },
}

/**
 * These two turn a sound's analyzed bars or beats into markers, hence their place beside the
 * marker texts.
 */
export const editor = { audioAnalysis: { markBars: 'Mark the bars', markBeats: 'Mark the beats' } }

export default { timeline, projects, editor }
