/**
 * Texts for timeline markers and the triggers attached to them, together with the shortcut names
 * and audio analysis actions that also create or remove markers. Triggers move with their marker,
 * which the empty state tells the user. Counts follow the i18next suffix convention: 1 gives "1
 * gatilho" and 3 gives "3 gatilhos", and Portuguese plural rules put 0 in the _one form as well.
 * The tier key accent reads Terciária, while the kind key accent starts a sound, so the two must
 * not share a translation.
 */
export const timeline = {
  markers: {
    title: 'Marcadores',
    add: 'Adicionar marcador',
    addOnClip: 'Adicionar marcador no clipe',
    previous: 'Marcador anterior',
    next: 'Próximo marcador',
    edit: 'Editar marcador',
    empty: 'Ainda não há marcadores. Adicione um para anotar um instante ou iniciar algo nele.',
    onClip: 'Em um clipe',
    noClip: 'Não há clipe sob este marcador',
    triggerCount_one: '{{count}} gatilho',
    triggerCount_other: '{{count}} gatilhos',
    note: 'Nota',
    notePlaceholder: 'O que acontece aqui?',
    length: 'Duração',
    seconds: 's',
    triggers: 'Gatilhos',
    noTriggers: 'Nada começa aqui ainda. Um gatilho se move com o seu marcador.',
    addTrigger: 'Adicionar gatilho',
    removeTrigger: 'Remover gatilho',
    does: 'Ação',
    layer: 'Camada',
    noLayers: 'Não há camada para isto',
    missingLayer: 'A camada foi excluída',
    scale: 'Escala',
    sceneTime: 'Tempo na cena',
    beatName: 'Momento',
    beatPlaceholder: 'Um rótulo da linha do tempo da cena ou qualquer nome',
    tierLabel: 'Ênfase',
    tier: { primary: 'Primária', secondary: 'Secundária', accent: 'Terciária' },
    kind: {
      beat: 'Iniciar um momento da cena',
      zoom: 'Aproximar',
      emphasis: 'Enfatizar palavras',
      cut: 'Segurar o corte',
      accent: 'Iniciar um som',
    },
  },
}

/**
 * Shortcut names are read in a settings list away from the timeline, so the first one spells out
 * that the marker lands at the playhead.
 */
export const projects = {
  settings: {
    hotkeys: {
      items: {
        addClipMarker: 'Adicionar marcador no clipe no indicador de reprodução',
        removeMarker: 'Remover o marcador',
      },
    },
  },
}

/**
 * Bars and beats are separate actions, so compassos and batidas must stay distinct words.
 */
export const editor = { audioAnalysis: { markBars: 'Marcar os compassos', markBeats: 'Marcar as batidas' } }

/**
 * A section declared above reaches importers of the default export only if it is listed here.
 */
export default { timeline, projects, editor }
