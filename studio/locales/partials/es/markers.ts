/**
 * Words timeline markers and the triggers attached to them, along with the related shortcuts and
 * audio analysis actions. The `_one` and `_other` endings are plural forms chosen by `count`: 1
 * gives "1 activador" and 3 gives "3 activadores". The key `accent` occurs twice with different
 * meanings, as the third emphasis level under `tier` and as starting a sound under `kind`, so the
 * two texts must not be unified.
 */
export const timeline = {
  markers: {
    title: 'Marcadores',
    add: 'Añadir marcador',
    addOnClip: 'Añadir marcador en el clip',
    previous: 'Marcador anterior',
    next: 'Marcador siguiente',
    edit: 'Editar marcador',
    empty: 'Aún no hay marcadores. Añade uno para anotar un instante o para iniciar algo en él.',
    onClip: 'En un clip',
    noClip: 'No hay ningún clip bajo este marcador',
    triggerCount_one: '{{count}} activador',
    triggerCount_other: '{{count}} activadores',
    note: 'Nota',
    notePlaceholder: '¿Qué pasa aquí?',
    length: 'Duración',
    seconds: 's',
    triggers: 'Activadores',
    noTriggers: 'Aquí aún no se inicia nada. Los activadores se mueven con su marcador.',
    addTrigger: 'Añadir activador',
    removeTrigger: 'Quitar activador',
    does: 'Acción',
    layer: 'Capa',
    noLayers: 'No hay ninguna capa para esto',
    missingLayer: 'La capa se eliminó',
    scale: 'Escala',
    sceneTime: 'Tiempo en la escena',
    beatName: 'Momento',
    beatPlaceholder: 'Una etiqueta de la línea de tiempo de la escena o cualquier nombre',
    tierLabel: 'Énfasis',
    tier: { primary: 'Primario', secondary: 'Secundario', accent: 'Terciario' },
    kind: {
      beat: 'Iniciar un momento de la escena',
      zoom: 'Acercar',
      emphasis: 'Enfatizar palabras',
      cut: 'Mantener el corte',
      accent: 'Iniciar un sonido',
    },
  },
}

/**
 * Shortcut descriptions are nested under the project settings path, apart from the marker texts
 * above, because the key path decides where a text is found.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: {
        addClipMarker: 'Añadir marcador en el clip situado en el cabezal',
        removeMarker: 'Quitar el marcador',
      },
    },
  },
}

/**
 * Bars and beats are different units, a bar holding several beats, so the two labels need distinct
 * nouns.
 */
export const editor = { audioAnalysis: { markBars: 'Marcar los compases', markBeats: 'Marcar los pulsos' } }

export default { timeline, projects, editor }
