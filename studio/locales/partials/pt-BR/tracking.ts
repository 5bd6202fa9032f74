/**
 * Brazilian Portuguese texts for following a point or object through a clip, steadying the camera
 * and reframing to the canvas. The steady and reframe groups carry their own titles and task
 * labels, so a name of "Praia" gives "Estabilizando Praia" in one and "Reenquadrando Praia" in the
 * other. Inside steady, mode and crop each hold a title beside their choices, so title there is a
 * heading, not an option.
 */
const tracking = {
  title: 'Rastrear movimento',
  point: 'Um ponto…',
  object: 'Um objeto…',
  cutOut: 'O que foi recortado',
  remove: 'Remover {{name}}',
  drawBox: 'Arraste uma caixa ao redor do que rastrear',
  task: 'Rastreando {{name}}',
  done: '{{name}}: rastreamento pronto',
  doneHint: 'Abra o menu de um título ou de outra camada para que ela siga o rastreamento.',
  clipChanged: 'O clipe foi alterado, removido ou bloqueado nesse meio-tempo. Tente novamente.',
  stopFollowing: 'Parar de seguir',
  bakeFollow: 'Converter em quadros-chave',
  noScenes: 'Nenhuma mudança de cena encontrada',
  steady: {
    title: 'Estabilização',
    start: 'Estabilizar',
    measuring: 'Medindo a câmera…',
    task: 'Estabilizando {{name}}',
    strength: 'Intensidade',
    mode: { title: 'Câmera', smooth: 'Movimento suave', locked: 'Sem movimento' },
    crop: { title: 'Bordas', auto: 'Ocultas', none: 'Visíveis' },
    remove: 'Remover estabilização',
    solved: 'Há camadas posicionadas pela câmera deste clipe, que correspondem à imagem sem estabilização.',
  },
  reframe: {
    title: 'Reenquadrar para o canvas',
    center: 'Manter o centro',
    faces: 'Manter os rostos à vista',
    track: 'Manter {{name}} à vista',
    clicks: 'Ampliar nos cliques',
    task: 'Reenquadrando {{name}}',
  },
  kinds: {
    point: 'Ponto',
    plane: 'Superfície',
    object: 'Objeto',
    face: 'Rosto',
    hand: 'Mão',
  },
}

/**
 * These keys are upper-case identifiers, so they must match the lookup value exactly; only the
 * right-hand text may be translated.
 */
const history = {
  STABILIZE_CLIP: 'Estabilizar clipe',
  REFRAME_CLIP: 'Reenquadrar clipe',
  ZOOM_ON_CURSOR: 'Ampliar no cursor',
}

/**
 * The two constants become top-level keys here, so renaming either one also renames the path its
 * texts are found under.
 */
export default { tracking, history }
