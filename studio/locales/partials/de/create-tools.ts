/**
 * Supplies the German texts for the editor's avatar creation, animation presets and generated
 * motion. The three texts that begin with ask are whole instructions, put together from the
 * presenter or picture, the voice and the script, or from an audio file; each placeholder must
 * stay, or that choice would be lost from the instruction. The refusals under animatePresets name
 * distinct causes, such as a clip that is too short or of another type, so they should not be
 * worded alike.
 */
export const editor = {
  create: {
    working: 'Läuft …',
    failed: 'Das hat nicht geklappt. Versuch es noch einmal.',
    askInstead: 'Stattdessen den Assistenten fragen',
    avatar: {
      choose: 'Avatar wählen',
      upload: 'Hochladen',
      uploadFailed: 'Diese Datei lässt sich hier nicht verwenden.',
      script: 'Was der Avatar sagt',
      placeholder: 'Schreib, was der Avatar sagt …',
      audioField: 'Was er sagt',
      pickAudio: 'Audiodatei aus den Medien wählen',
      noAudio: 'Noch kein Audio bei den Medien',
      ask: 'Lass {{presenter}} dieses Skript mit der Stimme {{voice}} vortragen: {{script}}',
      askPicture:
        'Mach ein Avatar-Video, in dem das Bild {{picture}} dieses Skript mit der Stimme {{voice}} vorträgt: {{script}}',
      askAudio: 'Mach ein Avatar-Video, in dem {{presenter}} die Audiodatei {{audio}} spricht',
    },
  },
  animatePresets: {
    searchPlaceholder: 'Animationen suchen',
    clearSearch: 'Suche leeren',
    appliedToast: '{{name}} wurde angewendet',
    transitionBlocked: 'Der Übergang des Clips lässt keinen Platz für diese Animation.',
    noRoom: 'Der Clip ist zu kurz für diese Animation.',
    groupStates: 'Diese Gruppe bewegt sich durch ihre Zustände. Animiere stattdessen eine Ebene darin.',
    applyFailed: 'Die Animation konnte nicht angewendet werden.',
    saveFailed: 'Die Animation konnte nicht gespeichert werden',
    selectClipFirst: 'Wähl erst einen Clip aus',
    incompatibleType: 'Diese Animation ist für eine andere Art von Clip gemacht: {{type}}.',
    incompatibleProperty: 'Dem Clip fehlt eine Eigenschaft, die diese Animation bewegt.',
  },
  animateStages: {
    presetParameters: 'Einstellungen',
    presetParametersHint: 'Sie ändern die ausgewählte Animation.',
  },
  motionGenerator: {
    duration: 'Dauer',
    intensity: 'Stärke',
    bakeConfirmTitle: 'Diese Bewegung in Keyframes umwandeln?',
    bakeConfirmDescription:
      'Danach kannst du jeden Keyframe bearbeiten, aber die Einstellungen der erzeugten Bewegung gelten nicht mehr.',
    bakeConfirmAction: 'In Keyframes umwandeln',
  },
}

/**
 * color-panel.ts exports an editor group as well. Merging joins the two, so create,
 * animatePresets, animateStages and motionGenerator sit beside colorPanel.
 */
export default { editor }
