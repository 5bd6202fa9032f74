/**
 * Brazilian Portuguese texts for cloning a voice, from supplying a sample through trimming and
 * consent to the finished clone. Upload and record appear under both modes and samples, first as
 * actions and then as names for the resulting sample. The 15-second minimum is stated in
 * guide.duration and again in trimHint, so both must change together. creatingHint quotes the
 * filter label “Voz clonada”, which has to keep matching filter. In consent, the terms tags mark
 * the words to be linked and must survive translation. The genders keys are capitalised, and
 * lookups are case-sensitive, so Male and male are different keys.
 */
export default {
  voiceClone: {
    title: 'Clonar uma voz',
    guide: {
      duration: {
        label: 'Duração:',
        text: 'Grave pelo menos 15 segundos',
      },
      quality: {
        label: 'Qualidade:',
        text: 'Fale com energia e clareza',
      },
      speaker: {
        label: 'Locutor:',
        text: 'Uma só pessoa e o mínimo de ruído de fundo',
      },
    },
    modes: {
      upload: 'Enviar',
      record: 'Gravar',
    },
    pick: 'Envie ou arraste uma amostra de voz',
    pickTypes: 'Áudio/vídeo: .mp3, .wav, .mp4, .mov',
    samples: {
      upload: 'Amostra de voz',
      record: 'Amostra gravada',
    },
    trimHint: 'Recorte um trecho com pelo menos 15 segundos de fala clara.',
    trimStart: 'Início da amostra',
    trimEnd: 'Fim da amostra',
    remove: 'Remover a amostra',
    play: 'Reproduzir áudio',
    pause: 'Pausar áudio',
    scriptTitle: 'Leia isto em voz alta para um resultado melhor:',
    script:
      'Estou falando com clareza e em ritmo constante para que o sistema capture minha voz com precisão. Esta amostra mostra como funciona a clonagem de voz.',
    microphone: 'Microfone',
    start: 'Iniciar gravação',
    stop: 'Parar gravação',
    startHint: 'clique no microfone para começar',
    consent:
      'Confirmo que tenho todos os direitos, licenças e consentimentos necessários para enviar este conteúdo e aceito os <terms>Termos e Condições da Quobrix</terms>.',
    name: 'Nome',
    namePlaceholder: 'ex.: Meu clone de voz',
    language: 'Idioma original',
    gender: 'Gênero',
    genders: {
      Male: 'Masculino',
      Female: 'Feminino',
    },
    creating: 'Gerando o clone de voz...',
    creatingTime: 'Isso costuma levar cerca de 30 segundos',
    creatingHint: 'Sua voz clonada aparecerá no filtro Voz clonada.',
    filter: 'Voz clonada',
    cancel: 'Cancelar',
    continue: 'Continuar',
    clone: 'Clonar voz',
    errors: {
      unreadable: 'Não foi possível ler este arquivo.',
      microphone: 'Não foi possível abrir o microfone. Permita-o no navegador e tente de novo.',
    },
  },
}
