/**
 * Brazilian Portuguese labels for adding solids and lights in 3D.
 */
const scene3d = { create: { solids: 'Sólidos', lights: 'Luzes' } }

export default { scene3d }
