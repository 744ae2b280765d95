import { Bot } from 'lucide-react';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import './welcome_screen.css';

interface QuickCard {
  titleKey: MessageKey;
  text: string;
}

const quickCards: readonly QuickCard[] = [
  {
    titleKey: 'daemonAssistant.quickCard1Title',
    text: '帮我梳理一下当前有哪些关键待办和需要推进的事项',
  },
  {
    titleKey: 'daemonAssistant.quickCard2Title',
    text: '我想起草一份业务方案，需要你协助我理清架构和要点',
  },
  {
    titleKey: 'daemonAssistant.quickCard3Title',
    text: '请检索一下当前空间沉淀了哪些核心规则和长期记忆',
  },
  {
    titleKey: 'daemonAssistant.quickCard4Title',
    text: '我想组建一支专业的协作小队，请根据我的需求推荐角色分工',
  },
];

interface WelcomeScreenProps {
  name: string;
  isDisabled: boolean;
  onSend(text: string): void;
}

/** In place of a conversation that has not begun. */
export function WelcomeScreen({ name, isDisabled, onSend }: WelcomeScreenProps) {
  const t = useMessages();
  return (
    <section className="assistant-welcome">
      <span className="assistant-welcome-mark" data-testid="assistant-avatar-icon">
        <Bot aria-hidden />
      </span>
      <h2 data-testid="assistant-empty-title">{name}</h2>
      <p data-testid="assistant-empty-subtitle">{t('daemonAssistant.subtitle')}</p>
      <ul>
        {quickCards.map(({ titleKey, text }, index) => (
          <li key={titleKey}>
            <button
              type="button"
              data-testid={`assistant-quick-card-${index + 1}`}
              disabled={isDisabled}
              onClick={() => onSend(text)}
            >
              {t(titleKey)}
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
