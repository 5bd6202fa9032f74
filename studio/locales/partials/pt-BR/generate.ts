/**
 * Texts for generating images, video, audio and speech from a prompt, and for the AI actions on
 * existing material. The submit button has a plain wording and one with a price; {{price}} is
 * inserted as given, so it must arrive with its unit. The privacy sentence promises that nothing
 * leaves the device before the click on Gerar, so it has to change whenever that behaviour does.
 */
export const editor = {
  generate: {
    open: 'Gerar com IA',
    modes: { image: 'Imagem', video: 'Vídeo', audio: 'Áudio', voice: 'Voz' },
    generate: 'Gerar',
    make: 'Gerar · {{price}}',
    retry: 'Tentar de novo',
    loadingModels: 'Carregando modelos…',
    switchedOff: 'Este modelo está temporariamente indisponível.',
    privacy:
      'Seu prompt e os anexos só saem deste dispositivo quando você clica em Gerar. O resultado aparece na linha do tempo, no indicador de reprodução, e na Mídia deste projeto.',
    ask: 'Gere isto com {{model}}: {{prompt}}',
    actions: {
      menu: 'Gerar com IA',
      animate: 'Animar em vídeo',
      edit: 'Editar com um prompt',
      removeBackground: 'Remover fundo',
      upscale: 'Aumentar resolução com IA',
      animateFrame: 'Animar o quadro no indicador de reprodução',
    },
  },
}

export default { editor }
