import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';

const WORDS = ['thinking', 'working', 'checking', 'stillWorking', 'nearlyThere'] as const;
const NEXT_WORD_MS = 4000;

/** Shown until the answer arrives. */
export function Thinking() {
  const { t } = useTranslation();
  const [index, setIndex] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setIndex((now) => Math.min(now + 1, WORDS.length - 1)), NEXT_WORD_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <p className="zivra-thinking" role="status">
      <span className="zivra-thinking__dots" aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      {t(`tools.zivra.thinking.${WORDS[index] ?? 'thinking'}`)}
    </p>
  );
}
