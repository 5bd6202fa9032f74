/**
 * Labels the solids and lights groups for 3D creation.
 */
const scene3d = { create: { solids: 'Solids', lights: 'Lights' } }

export default { scene3d }
