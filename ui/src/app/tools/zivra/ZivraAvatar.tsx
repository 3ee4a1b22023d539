import idle from '../../../../assets/zivra_idle_transparent.png';
import thinking from '../../../../assets/zivra_thinking_transparent.png';
import writing from '../../../../assets/zivra_writing_transparent.png';

const PICTURES = { idle, thinking, writing };

interface ZivraAvatarProps {
  state?: keyof typeof PICTURES;
  size?: 'medium' | 'large';
}

export const ZivraAvatar = ({ state = 'idle', size = 'medium' }: ZivraAvatarProps) => (
  <img className={`zivra-avatar zivra-avatar--${size}`} src={PICTURES[state]} alt="ZIVRA" draggable={false} />
);
