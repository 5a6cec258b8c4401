/*
 * Lets a template choose between two values; 0, '' and null count as false.
 */
import { Pipe, type PipeTransform } from '@angular/core';

@Pipe({ name: 'ternary' })
export class TernaryPipe implements PipeTransform {
  transform<A, B>(condition: unknown, whenTrue: A, whenFalse: B): A | B {
    return condition ? whenTrue : whenFalse;
  }
}
