import type Ionicons from '@expo/vector-icons/Ionicons';
import type { ComponentProps } from 'react';

/** A picture of the application's icon font. */
export type IconName = ComponentProps<typeof Ionicons>['name'];
