import type { ComponentProps } from 'react';
import idle from '../../../../assets/zivra_idle_transparent.png';
import { classNames } from '../../kit/tones.ts';

interface ZivraMarkProps extends Omit<ComponentProps<'img'>, 'src' | 'alt'> {
  size?: number | string;
}

/** The assistant's picture, which is used like the icons of other tools. */
export const ZivraMark = ({ size, className, ...image }: ZivraMarkProps) => (
  <img
    width={size}
    height={size}
    {...image}
    src={idle}
    alt=""
    className={classNames('zivra-mark', className)}
    draggable={false}
  />
);
