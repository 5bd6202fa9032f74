/**
 * Brazilian Portuguese text for account settings, desktop sign-in and problem reports, held in
 * separate constants and joined by the default export. autosaveEvery_one has no {{count}} and
 * reads “A cada minuto”, while a count of 5 gives “A cada 5 minutos”.
 */
const account = {
  label: 'Conta',
  settings: 'Configurações',
  tabs: {
    general: 'Geral',
    editing: 'Edição',
    agents: 'Agentes',
    privacy: 'Privacidade',
    account: 'Conta',
  },
  autosave: 'Salvamento automático',
  autosaveDescription: 'Com que frequência um projeto aberto é salvo enquanto você trabalha.',
  autosaveOff: 'Desativado',
  autosaveEvery_one: 'A cada minuto',
  autosaveEvery_other: 'A cada {{count}} minutos',
  showFilmstrips: 'Tiras de quadros',
  showFilmstripsDescription: 'Os clipes de vídeo mostram suas imagens na linha do tempo.',
  updates: 'Atualizações',
  update: {
    check: 'Procurar atualizações',
    checking: 'Procurando',
    downloading: 'Baixando',
    installing: 'Salvando e reiniciando',
    move: 'Mover para Aplicativos',
  },
  signOut: 'Sair',
}

/**
 * The browser hands the sign-in to the desktop app, so invalid sends the user back to the app for
 * a new link, while failed also allows a retry. The <b> tags in openTip must be kept and rendered
 * as markup.
 */
const auth = {
  desktop: {
    title: 'Entrar no app para desktop',
    description: 'Seu navegador passa o login para o Quobrix Studio neste computador.',
    continueAs: 'Continuar como {{name}}',
    otherAccount: 'Usar outra conta',
    opening: 'Entrando no app…',
    doneTitle: 'Você entrou',
    doneDescription: 'Continue no app para desktop. Você pode fechar esta aba.',
    openTip: 'Nada abriu? Permita que seu navegador abra o <b>Quobrix Studio</b>.',
    openAgain: 'Abrir o app',
    failed: 'Não foi possível entrar. Tente de novo ou recomece pelo app.',
    invalid: 'Este link de login não é válido. Recomece pelo app.',
  },
}

/**
 * description promises that names of files and people are left out, so it must stay true to what a
 * report contains.
 */
const privacy = {
  report: {
    title: 'Relatar um problema',
    description: 'O relatório contém as etapas do pedido que falhou, sem nomes de arquivos e de pessoas.',
    note: 'O que deu errado?',
    withMessages: 'Incluir o que foi escrito na conversa',
    sent: 'Obrigado. O relatório foi enviado.',
    failed: 'Não foi possível enviar o relatório',
  },
}

export default { account, auth, privacy }
