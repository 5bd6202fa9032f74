/**
 * Holds the French wording for 3D models: the media type name, the import hint and the model's
 * settings for animation, pivot and surface.
 */
export const media = { type: { model: 'Modèle 3D' } }

/**
 * `modelHint` tells the user that a .gltf must be picked together with its companion files, and
 * that studio lighting applies until lights are added. `morphHint` states the precedence: a
 * keyframe on a weight overrides the model's own animation.
 */
export const scene3d = {
  create: {
    model: 'Modèle 3D…',
    modelHint:
      'Un fichier .glb, ou un fichier .gltf choisi avec ses fichiers associés. Il est placé sur une nouvelle piste au sommet, sous un éclairage de studio tant que vous n’ajoutez pas de lumières.',
  },
  model: {
    title: 'Modèle 3D',
    summary: '{{file}} · {{triangles}} triangles',
    missing: 'Le fichier du modèle n’est pas dans la bibliothèque.',
    clip: 'Animation',
    loop: 'Boucle',
    loops: { loop: 'Répéter', once: 'Lire une fois', pingpong: 'Aller-retour' },
    pivot: 'Pivot',
    pivots: {
      'bounds-center': 'Centre',
      'bounds-bottom': 'Bas',
      origin: 'Origine du modèle',
    },
    baseColor: 'Couleur de base',
    metalness: 'Métallicité',
    roughness: 'Rugosité',
    emissiveIntensity: 'Luminescence',
    screen: 'Écran',
    noScreen: 'Aucun',
    morphHint: 'Posez une image clé sur un poids pour prendre le relais de l’animation.',
  },
}

/**
 * `media.type` is also extended by the p4 object, with `environment` beside `model`.
 */
export default { media, scene3d }
