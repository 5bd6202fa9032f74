/**
 * Names for 3D light and material settings, used once as keyframe properties and again as fields
 * of the light panel, plus the texts for adding cameras and lights. The shared keys, from
 * lightIntensity to castsShadows, carry identical wording in both places. Change such a pair
 * together, or one property will appear under two names.
 */
export const keyframes = {
  properties: {
    lightIntensity: 'Intensidade',
    coneAngle: 'Ângulo do cone',
    coneFeather: 'Difusão do cone',
    falloffRadius: 'Raio',
    falloffDistance: 'Distância de atenuação',
    shadowDarkness: 'Escuridão da sombra',
    shadowDiffusion: 'Difusão da sombra',
    lightTransmission: 'Transmissão de luz',
    falloff: 'Atenuação',
    ambient: 'Ambiente',
    diffuse: 'Difusa',
    specularIntensity: 'Intensidade especular',
    specularShininess: 'Brilho especular',
    metal: 'Metal',
    castsShadows: 'Projeta sombras',
    acceptsShadows: 'Aceita sombras',
    acceptsLights: 'Aceita luzes',
    lightColor: 'Cor da luz',
  },
}

/**
 * Light kinds appear twice with the same five keys. The create names stand alone, so directional
 * reads "Luz direcional"; the panel already has the title Luz, so there it shrinks to Direcional.
 * A new kind needs both entries. The figure 32 in lightRefused is plain text and not a
 * placeholder, so it must be edited by hand if the limit changes. The create hints also tell the
 * user that one camera or light changes how the 3D layers of the whole timeline look.
 */
export const scene3d = {
  create: {
    cameraHint:
      'Adiciona uma câmera em uma nova faixa, acima das outras. Enquanto a linha do tempo tiver uma câmera, as camadas 3D são vistas por ela.',
    lightHint:
      'Adiciona uma luz em uma nova faixa, acima das outras. Enquanto a linha do tempo tiver uma luz, ela ilumina as camadas 3D.',
    lightRefused: 'Esta composição já tem 32 luzes.',
    lightTypes: {
      directional: 'Luz direcional',
      spot: 'Refletor',
      point: 'Luz pontual',
      ambient: 'Luz ambiente',
      environment: 'Ambiente 3D',
    },
  },
  light: {
    title: 'Luz',
    type: 'Tipo',
    types: {
      directional: 'Direcional',
      spot: 'Refletor',
      point: 'Pontual',
      ambient: 'Ambiente',
      environment: 'Ambiente 3D',
    },
    color: 'Cor',
    falloff: 'Atenuação',
    falloffs: { none: 'Nenhuma', smooth: 'Suave', 'inverse-square-clamped': 'Quadrado inverso' },
    lightIntensity: 'Intensidade',
    coneAngle: 'Ângulo do cone',
    coneFeather: 'Difusão do cone',
    falloffRadius: 'Raio',
    falloffDistance: 'Distância de atenuação',
    shadowDarkness: 'Escuridão da sombra',
    shadowDiffusion: 'Difusão da sombra',
    castsShadows: 'Projeta sombras',
    castsShadowsHint: 'As camadas que projetam sombras as lançam sobre as camadas que as aceitam.',
    affectsLayersBelow: 'Só as camadas abaixo',
    affectsLayersBelowHint:
      'Ilumina só as camadas das faixas abaixo desta luz, como faz uma camada de ajuste.',
    autoOrient: 'Orientação automática',
    autoOrients: {
      off: 'Desativada',
      path: 'Ao longo do caminho',
      'point-of-interest': 'Para um ponto de interesse',
    },
    positionX: 'Posição X',
    positionY: 'Posição Y',
    pointOfInterestX: 'Ponto de interesse X',
    pointOfInterestY: 'Ponto de interesse Y',
    pointOfInterestZ: 'Ponto de interesse Z',
  },
}

/**
 * Both sections are available by name and through the default object.
 */
export default { keyframes, scene3d }
