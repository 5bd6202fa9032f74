/**
 * Words several layer tools: agent protection, composition controls, adding compositions and the
 * audio equalizer. The `editor` root also appears in other partials with different children, so
 * combining them needs a merge that goes below the top level. The equalizer's band names run from
 * lowest to highest, with `band1` below `low` and `band6` above `high`, and the wording has to
 * keep that order clear. Filter keys such as `high-pass` are quoted because a hyphen isn't valid
 * in a bare property name.
 */
export const editor = {
  agentSection: {
    title: 'Agente',
    protect: 'Proteger del agente',
    changed: 'Cambiado a mano',
    reset: 'Devolver {{name}} a la versión del agente',
    resetAll: 'Devolver todo a la versión del agente',
  },
  canvasPanel: {
    addControl: 'Añadir un control',
    controlsHint:
      'Los textos y colores de esta lista pueden ser distintos en cada clip que reproduce esta composición.',
  },
  addLayer: { Composition: 'Composición', existingComposition: 'Composición existente' },
  audioEq: {
    title: 'Ecualizador',
    enabled: 'Activado',
    curve: 'Respuesta en frecuencia',
    band: 'Banda',
    type: 'Filtro',
    frequency: 'Frecuencia',
    slope: 'Pendiente',
    gain: 'Ganancia',
    q: 'Factor Q',
    mid: 'Ganancia de medios',
    output: 'Ganancia de salida',
    bands: {
      band1: 'Banda más grave',
      low: 'Banda grave',
      lowMid: 'Banda media grave',
      highMid: 'Banda media aguda',
      high: 'Banda aguda',
      band6: 'Banda más aguda',
    },
    types: {
      'high-pass': 'Paso alto',
      'low-pass': 'Paso bajo',
      peaking: 'Pico',
      notch: 'Muesca',
      'low-shelf': 'Shelving grave',
      'high-shelf': 'Shelving agudo',
    },
  },
}

export default { editor }
