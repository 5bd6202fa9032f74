/**
 * Labels for tools that work on a single layer: giving hand-changed values back to the agent,
 * exposing composition controls, adding compositions and shaping sound with an equalizer. The band
 * names run from lowest to highest pitch, with band1 and band6 as the outer ends. Filter keys such
 * as 'high-pass' are quoted because a hyphen is not allowed in a bare property name. Keys are
 * case-sensitive, so the capital in addLayer.Composition is part of its lookup path.
 */
export const editor = {
  agentSection: {
    title: 'Agente',
    protect: 'Proteger do agente',
    changed: 'Alterado à mão',
    reset: 'Voltar {{name}} à versão do agente',
    resetAll: 'Voltar tudo à versão do agente',
  },
  canvasPanel: {
    addControl: 'Adicionar um controle',
    controlsHint:
      'Os textos e as cores desta lista podem ser diferentes em cada clipe que reproduz esta composição.',
  },
  addLayer: { Composition: 'Composição', existingComposition: 'Composição existente' },
  audioEq: {
    title: 'Equalizador',
    enabled: 'Ativado',
    curve: 'Resposta de frequência',
    band: 'Banda',
    type: 'Filtro',
    frequency: 'Frequência',
    slope: 'Inclinação',
    gain: 'Ganho',
    q: 'Fator Q',
    mid: 'Ganho dos médios',
    output: 'Ganho de saída',
    bands: {
      band1: 'Banda mais grave',
      low: 'Banda grave',
      lowMid: 'Banda médio-grave',
      highMid: 'Banda médio-aguda',
      high: 'Banda aguda',
      band6: 'Banda mais aguda',
    },
    types: {
      'high-pass': 'Passa-altas',
      'low-pass': 'Passa-baixas',
      peaking: 'Pico',
      notch: 'Notch',
      'low-shelf': 'Shelving grave',
      'high-shelf': 'Shelving agudo',
    },
  },
}

export default { editor }
